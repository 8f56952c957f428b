import { defineAsyncComponent, type Component } from 'vue'
import { singleFlight } from '@/shell/singleFlight'
import type { LoadScreen } from '@/shell/Subject'
import { userServices } from '@/shell/subjects'

/**
 * Parts of the frame that show what the services of users hold. All of them come at once, when these have started: one
 * after the other, they would move those below away from the pointer.
 */
export function allWithServices(loads: LoadScreen[]) {
  const loadAll = singleFlight(async () => {
    const [components] = await Promise.all([Promise.all(loads.map((load) => load())), userServices.started])
    return components as Component[]
  })
  return loads.map((_, index) => defineAsyncComponent(async () => (await loadAll.join())[index]!))
}

export const withServices = (load: LoadScreen) => allWithServices([load])[0]!
