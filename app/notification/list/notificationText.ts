import { tHtml } from '@/shell/languages/texts'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { keyOf, newsOf } from '@/shell/News'

/** The person who caused it, unless nobody is to be named. */
export function originatorOf(entry: NotificationHistoryEntry) {
  const { originatorUserId } = entry
  const isUnsigned = originatorUserId === 'unknown' || newsOf(keyOf(entry))?.isUnsigned?.(entry)
  return isUnsigned ? undefined : originatorUserId
}

/** What has happened, as markup in which the names stay plain text. It follows the name of the person, if there is one. */
export function descriptionOf(entry: NotificationHistoryEntry) {
  const key = keyOf(entry)
  const news = newsOf(key)
  if (!news) return ''
  const names = news.names(entry)
  if (!names) return `[${tHtml('common.label.deleted')}]`
  const text = news.texts[key]!
  const name = typeof text === 'string' ? text : text(entry, Boolean(originatorOf(entry)))
  return tHtml(`mynotifications.label.notification_description.${name}`, names)
}
