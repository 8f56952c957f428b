import { zvHelper } from '@/shell/config'

/**
 * Ways to use the plugins of a package, which loads only inside the native app; elsewhere they fail. A plugin answers to
 * every name, "then" included, so it must never be what a promise resolves with: the module is.
 */
export function pluginsOf<Module>(load: () => Promise<Module>) {
  return async <Result>(work: (module: Module) => Result | Promise<Result>): Promise<Result> => {
    if (!zvHelper.isNativeShellPresent()) throw new Error('Only the installed app has this')
    return work(await load())
  }
}
