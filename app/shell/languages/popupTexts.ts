import { t, type PopupUnder, type TextKey } from './texts'

/** The keys of a notice's texts, as `reportFailure` takes them: they differ in "body" and "title" alone. */
export function noticeKeys<Beginning extends string>(
  beginning: Beginning,
  name: PopupUnder<Beginning>,
): [body: TextKey, title: TextKey] {
  const key = (part: 'body' | 'title') => `${beginning}.${part}.${name}` as TextKey
  return [key('body'), key('title')]
}

type About<Beginning extends string> = [...Parameters<typeof noticeKeys<Beginning>>, values?: Record<string, unknown>]

/** The texts themselves, as `NotificationFactory` takes them. */
export function noticeTexts<Beginning extends string>(...[beginning, name, values]: About<Beginning>) {
  const [body, title] = noticeKeys(beginning, name)
  return [t(body, values), t(title, values)] as const
}

/** Those of a popup, the title first. */
export function popupTexts<Beginning extends string>(...about: About<Beginning>) {
  const [body, title] = noticeTexts(...about)
  return [title, body] as const
}
