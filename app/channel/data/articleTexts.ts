import { removeEmbeddedPlaceholderImages, type EmbeddedType } from '@/document/editor/imageMarks'
import { noticeKeys } from '@/shell/languages/popupTexts'
import { t, type PopupUnder, type TextKey } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { beginningInOneLine, textInOneLine } from '@/ui/utilities/htmlText'
import { shortened } from '@/ui/utilities/shortened'
import type { Article, ArticleLanguage } from './Channel'

const LONGEST = 170

/** What is said when something with a post has failed, as `reportFailure` wants it. */
export const failureKeys = (name: PopupUnder<'channel.notification'>) => noticeKeys('channel.notification', name)

/** The visible words of a rich text, as plain text. */
export const plainText = (html = '', embeddedType?: EmbeddedType) =>
  textInOneLine(removeEmbeddedPlaceholderImages(html, embeddedType).htmlWithoutImagePlaceholder)

/** The beginning of them. */
export const beginningOfText = (html: string | undefined, longest = 300, end?: string) =>
  beginningInOneLine(removeEmbeddedPlaceholderImages(html ?? '').htmlWithoutImagePlaceholder, longest, undefined, end)

const firstTextOf = (texts?: ArticleLanguage) =>
  texts &&
  (texts.heading || texts.subHeading || texts.teaserText || beginningOfText(texts.contentText, LONGEST + 2, ''))

/** A post in one line of plain text; `emptyKey` names it when it has no words. */
export function articleText({ languages }: Pick<Article, 'languages'>, emptyKey: TextKey) {
  const text =
    firstTextOf(languages?.[ZvLanguageService.getLanguage()]) ||
    firstTextOf(languages?.[ZvLanguageService.getFallbackLanguage()])
  return text ? shortened(text, LONGEST, '\u00A0…') : t(emptyKey)
}

export const getArticleDisplayName = (record: Pick<Article, 'languages'>) =>
  articleText(record, 'mynotifications.label.post_has_only_documents')
