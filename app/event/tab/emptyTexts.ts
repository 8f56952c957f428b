import { t, type TextKey } from '@/shell/languages/texts'

/** What stands in place of the events of a group when there are none. */
export function emptyTexts(isPast: boolean, isOwner: boolean, isChat: boolean) {
  const who = isOwner ? 'owner' : 'member'
  const what = isPast ? 'no_past_events' : 'no_events'
  const text = (part: 'header' | 'paragraph_one' | 'paragraph_two', forChat = false) =>
    t(`events.emptystate.text.${part}.${who}.${what}${forChat && isChat ? '.rapid' : ''}` as TextKey)
  const paragraphs = [text('paragraph_one', isOwner && isPast)]
  if (isOwner || !isPast) paragraphs.push(text('paragraph_two', isOwner))
  return { title: text('header'), paragraphs }
}
