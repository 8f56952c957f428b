import { t, type PopupUnder, type TextKey } from './texts'

type About<Beginning extends string> = [
  beginning: Beginning,
  name: PopupUnder<Beginning>,
  values?: Record<string, unknown>,
]

/** The keys of a notice's texts, as `reportFailure` takes them. */
export const noticeKeys = <Beginning extends string>(beginning: Beginning, name: PopupUnder<Beginning>) =>
  [`${beginning}.body.${name}`, `${beginning}.title.${name}`] as [body: TextKey, title: TextKey]

/** The texts of a popup, whose keys differ in "title" and "body" alone. */
export function popupTexts<Beginning extends string>(...about: About<Beginning>): [title: string, body: string] {
  const [beginning, name, values] = about
  const text = (part: 'title' | 'body') => t(`${beginning}.${part}.${name}` as TextKey, values)
  return [text('title'), text('body')]
}

/** The same as `NotificationFactory` takes them. */
export const noticeTexts = <Beginning extends string>(...about: About<Beginning>) =>
  popupTexts(...about).toReversed() as [body: string, title: string]
