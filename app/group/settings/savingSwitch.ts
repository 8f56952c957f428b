import type { TextKey } from '@/shell/languages/texts'
import { reporting } from '@/ui/modal/reportFailure'

const running = new Set<Promise<unknown>>()

/** For a `SavedSwitch`: saves its new position, and tells the user when that fails. */
export const savingSwitch =
  (save: (isOn: boolean) => Promise<unknown>, logText: string, tell: [body: TextKey, title: TextKey]) =>
  (isOn: boolean) => {
    const saving = save(isOn)
    running.add(saving)
    return reporting(saving, logText, { tell }).finally(() => running.delete(saving))
  }

/** Resolves when all switches are saved: settings that open again at once must not show what is about to change. */
export async function switchesSaved() {
  while (running.size) await Promise.allSettled(running)
}
