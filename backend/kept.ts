import { createTenants, startTenants } from './demo'
import { bringUpToDate } from './earlierData'
import type { DemoOptions } from './frame/demoOptions'
import { lastForgotten } from './frame/forgotten'
import { openStore } from './frame/store/store'
import { completeRecords, giveIdsAfter, lastIdGiven, type Tenant } from './frame/tenant'
import { changedByItself } from './frame/unattended'

/** All that outlives the process. */
interface Kept {
  tenants: Record<string, Tenant>
  lastId: number
  /** Those that the first start has shown: the next ones show them again. */
  passwords: DemoOptions
}

/** The organisations as an earlier run has left them in this folder, or new ones, which are kept there from now on. */
export function keepData(demo: DemoOptions, folder?: string) {
  const { password, passwords } = demo
  const store = folder ? openStore(folder) : undefined
  const kept = store?.read() as Kept | undefined
  const earlier = kept ?? (store?.readEarlier() as Kept | undefined)
  const data = earlier
    ? { ...earlier, tenants: new Map(Object.entries(earlier.tenants)) }
    : { tenants: createTenants(demo), lastId: 0, passwords: { password, passwords } }
  if (earlier) {
    giveIdsAfter(earlier.lastId)
    for (const tenant of data.tenants.values()) {
      completeRecords(tenant)
      if (!kept) bringUpToDate(tenant)
    }
    startTenants(data.tenants)
  }
  store?.keep(
    () => ({ ...data, tenants: Object.fromEntries(data.tenants), lastId: lastIdGiven() }),
    () => lastForgotten(data.tenants.values()),
  )
  for (const tenant of data.tenants.values())
    changedByItself.add(tenant, () => void store?.changed().catch(() => undefined)) // it says so itself
  return { ...data, store }
}
