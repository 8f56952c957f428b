import { NotificationFactory } from './NotificationFactory'

type Operation = (...given: never[]) => Promise<unknown>

const loads: (() => Promise<unknown>)[] = []

/**
 * Operations whose code comes when one of them is first used, or soon after the first screen. They are for what people do with
 * a line; what waits for one has its code from the start. Of code that is lost on the way the user hears, as of a failure.
 */
export function whenUsed<Operations extends Record<Name, Operation>, Name extends keyof Operations & string>(
  load: () => Promise<Operations>,
  ...names: Name[]
): Pick<Operations, Name> {
  loads.push(load)
  const operation =
    (name: Name) =>
    async (...given: never[]) => {
      const operations = await load().catch((error: unknown) => {
        NotificationFactory.unexpectedError()
        throw error
      })
      return operations[name](...given)
    }
  return Object.fromEntries(names.map((name) => [name, operation(name)])) as unknown as Pick<Operations, Name>
}

/** Loads the code of all these operations. */
export const loadOperations = () => Promise.all(loads.map((load) => load()))
