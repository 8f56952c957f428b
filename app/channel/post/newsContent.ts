import { removeEmbeddedPlaceholderImages } from '@/document/editor/imageMarks'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { outsideMedia } from '@/ui/html/outsideMedia'
import { beginningInOneLine } from '@/ui/utilities/htmlText'
import type { ArticleWrapper } from '../ChannelWrapper'
import { inLanguage } from '../data/channelRules'
import { languageOfText, textOf } from './postTexts'

interface NewsContent {
  heading: string
  teaser: string
  /** The languages of both. */
  headingLanguage?: string
  teaserLanguage?: string
  /** There is a picture, whose address can come later. */
  hasPicture: boolean
  picture?: string
  video?: DocumentMetadata
  file?: DocumentMetadata
}

/** The texts of a card, cut to the room that heading and teaser share. */
export function shortTexts(heading: string, text: string, characters: number) {
  const left = Math.max(0, characters - heading.length)
  return { heading: firstOf(heading, characters), teaser: firstOf(text, left) }
}

function firstOf(text: string, length: number) {
  if (text.length <= length) return text
  return `${text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')}…`
}

/** The first picture in a text, which is parsed without loading anything. Those of other hosts wait in the post. */
function firstPictureIn(html: string) {
  if (!/<img\b/i.test(html)) return undefined
  const template = document.createElement('template')
  template.innerHTML = html
  const addresses = Array.from(template.content.querySelectorAll('img[src]'), (image) => image.getAttribute('src')!)
  return addresses.find((address) => !outsideMedia.mustWait(address))
}

function embeddedPictureIn(html: string, forPublicArea: boolean) {
  const { firstEmbeddedDocumentImageUrl: url } = removeEmbeddedPlaceholderImages(html)
  return url && url + (forPublicArea ? '/public' : '')
}

/**
 * What a small card shows of a post: its teaser picture, else the first one that it holds; a video only where there is a
 * text, and a file only where there is nothing else.
 */
export function newsContent(wrapper: ArticleWrapper, characters: number, forPublicArea = false): NewsContent {
  const { article, imageUrl, languagesArticleDocuments } = wrapper
  const teaser = textOf(article, 'teaserText') // no markup
  const source = teaser ? '' : textOf(article, 'contentText')
  const { htmlWithoutImagePlaceholder: words } = removeEmbeddedPlaceholderImages(source)
  const text = beginningInOneLine(words, characters + 2, ' · ', '')
  const texts = {
    ...shortTexts(textOf(article, 'heading'), teaser || text, characters),
    headingLanguage: languageOfText(article, 'heading'),
    teaserLanguage: languageOfText(article, teaser ? 'teaserText' : 'contentText'),
  }
  const hasText = Boolean(texts.heading || texts.teaser)
  if (article.lastModifiedImage) return { ...texts, hasPicture: true, picture: imageUrl }

  const documents = inLanguage(languagesArticleDocuments) ?? []
  const picture =
    embeddedPictureIn(source, forPublicArea) ??
    documents.find(({ isImage }) => isImage)?.imageUrl ??
    (documents.length ? undefined : firstPictureIn(source))
  if (picture) return { ...texts, hasPicture: true, picture }
  const video = hasText ? documents.find(({ category }) => category === 'video') : undefined
  return { ...texts, hasPicture: false, video, file: hasText ? undefined : documents[0] }
}
