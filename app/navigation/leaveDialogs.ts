import { appEvents } from '@/shell/events'

/** Goes from dialogs to a screen, also to the one below them: nothing shall cover it. */
export function leaveDialogs(navigate: () => unknown) {
  navigate()
  appEvents.send('close-all-modals', { asks: true })
}
