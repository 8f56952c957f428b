import { isolated } from './isolated'
import { t } from './texts'

/** What somebody has written, in the quotation marks of the language in use. */
export function quoted(text: string) {
  const [opening, closing] = t('common.text.quotation_marks')
  return `${opening}${isolated(text)}${closing}`
}
