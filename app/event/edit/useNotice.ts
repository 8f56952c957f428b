import { onScopeDispose, watch } from 'vue'
import { appEvents } from '@/shell/events'
import { keptForm } from '@/ui/modal/keptForm'
import { newNotice, type MemberNotice } from './askAndNotify'

/**
 * The notice of a dialog about an event. Its words are there again when the app has ended, or something else has closed the
 * dialog, before they were sent. `place` names the event, also a new one that gets its id meanwhile.
 */
export function useNotice(place: () => string): MemberNotice {
  const blank = { ...newNotice() }
  const keptAt = (name: string) => keptForm<MemberNotice>({ name: `eventNotice/${name}` })
  const notice = Object.assign(newNotice(), keptAt(place()).take(blank)?.edited)
  const forget = (name: string) => keptAt(name).forget(blank)
  watch(
    [place, () => ({ ...notice })] as const,
    ([name, written], [before]) => {
      if (before && before !== name) forget(before)
      keptAt(name).keep(written, blank, blank, true)
    },
    { immediate: true },
  )

  let isLeft = true
  appEvents.use('close-all-modals', (data) => void (isLeft = Boolean(data?.asks)))
  onScopeDispose(() => isLeft && forget(place()))
  return notice
}
