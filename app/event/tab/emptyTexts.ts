/*
 * Picks the title and paragraphs for an empty list of events by role, by past or coming events
 * and, for owners, by whether the group is a chat.
 */
import { t, type KeyUnder } from '@/shell/languages/texts'

/** What stands in place of the events of a group when there are none. */
export function emptyTexts(isPast: boolean, isOwner: boolean, isChat: boolean) {
  const what = isPast ? 'no_past_events' : 'no_events'
  const text = (key: KeyUnder<'events.emptystate.text'>) => t(`events.emptystate.text.${key}`)
  const title = text(`header.${isOwner ? 'owner' : 'member'}.${what}`)
  if (!isOwner) {
    const first = text(`paragraph_one.member.${what}`)
    return { title, paragraphs: isPast ? [first] : [first, text('paragraph_two.member.no_events')] }
  }
  const place = isChat ? '.rapid' : ''
  // An owner's first paragraph has a chat version only for past events, the second one for both.
  const first = isPast ? (`no_past_events${place}` as const) : 'no_events'
  return { title, paragraphs: [text(`paragraph_one.owner.${first}`), text(`paragraph_two.owner.${what}${place}`)] }
}
