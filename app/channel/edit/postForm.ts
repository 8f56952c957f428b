import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { additions } from '@/shell/http/additions'
import { UserService } from '@/shell/session/UserService'
import type { Whole } from '@/shell/records'
import type { Article, ArticleContent, ArticleLanguage, Channel } from '../data/Channel'

/** What the editors of posts change. */
export interface PostForm extends Article {
  /** A new teaser picture, which is sent with the post. */
  image?: DocumentMetadata
  /** One that was just picked, also with a camera that outlived the app. */
  picked?: DocumentForUploadResult
  /**
   * Files that the server doesn't have yet: they go with the post. Until then each stands among the post's ids by the name under
   * which it is kept here.
   */
  waitingFiles?: DocumentMetadata[]
  /** A photo for the documents, from a camera that outlived the app. */
  added?: DocumentForUploadResult
}

/** What can be typed or chosen in the editors, and stays as it is there when the server's record takes the place of the rest. */
export const contentOf = (
  form: PostForm,
): Whole<ArticleContent & Pick<PostForm, 'imageDeleted' | 'publicEnabled'>> => ({
  languages: form.languages,
  languagesDocumentGalleryIds: form.languagesDocumentGalleryIds,
  filesInOrder: form.filesInOrder,
  languagesDocumentEmbeddedGalleryIds: form.languagesDocumentEmbeddedGalleryIds,
  publishedScheduledStart: form.publishedScheduledStart,
  publishedScheduledEnd: form.publishedScheduledEnd,
  accentuateEnabled: form.accentuateEnabled,
  accentuateScheduledEnd: form.accentuateScheduledEnd,
  importantEnabled: form.importantEnabled,
  showAuthorEnabled: form.showAuthorEnabled,
  commentAllowed: form.commentAllowed,
  reactionAllowed: form.reactionAllowed,
  notificationTypes: form.notificationTypes,
  publicEnabled: form.publicEnabled,
  imageDeleted: form.imageDeleted,
})

/** Under this name the editors keep what was typed and not saved. */
export const keptNameOf = ({ id, cmId, channelId }: Article) => `post/${id || cmId || `new/${channelId}`}`

type Texts = Omit<ArticleLanguage, 'languageScore'>
export const noTexts = (): Texts => ({ heading: '', subHeading: '', teaserText: '', contentText: '' })
/** The names of the texts that a post has in each language. */
export const TEXTS = Object.keys(noTexts()) as (keyof Texts)[]

/** A post that begins as its channel wants it. */
export function newPost(channel: Channel): Article {
  const createdAt = new Date().toISOString()
  return {
    id: '',
    channelId: channel.id,
    languages: {},
    languagesDocumentGalleryIds: {},
    filesInOrder: additions.areTaken,
    languagesDocumentEmbeddedGalleryIds: {},
    published: false,
    scheduledEnabled: false,
    createdAt,
    lastModified: createdAt,
    authorUserId: UserService.getUserId() ?? '',
    position: 0,
    showAuthorEnabled: channel.articleShowAuthorEnabled,
    pinEnabled: false,
    accentuateEnabled: false,
    importantEnabled: false,
    publicEnabled: false,
    commentAllowed: channel.articleCommentAllowed,
    reactionAllowed: channel.articleReactionAllowed,
    simplePost: false,
    notificationTypes: [...channel.articleNotificationTypes],
    notificationActive: false,
    countComments: 0,
    userReadDetails: [],
    userReactionTypes: [],
    userReactionTypesDetails: {},
  }
}

const hasWords = (texts: Texts) => TEXTS.some((name) => texts[name])

/** Whether there is something that readers would see in this language. */
export const hasContent = (post: Article, language: string) => {
  const texts = post.languages[language]
  return Boolean(texts?.heading.trim() || texts?.contentText || post.languagesDocumentGalleryIds[language]?.length)
}

/**
 * The post without the languages that were only opened: their readers are to find the texts and documents of the other
 * one.
 */
function usedLanguages(post: Article) {
  const isUsed = (language: string) =>
    hasWords(post.languages[language] ?? noTexts()) || Boolean(post.languagesDocumentGalleryIds[language]?.length)
  const used = <T>(lists: Record<string, T>) =>
    Object.fromEntries(Object.entries(lists).filter(([language]) => isUsed(language)))
  return {
    languages: used(post.languages),
    languagesDocumentGalleryIds: used(post.languagesDocumentGalleryIds),
    languagesDocumentEmbeddedGalleryIds: used(post.languagesDocumentEmbeddedGalleryIds),
  }
}

export const editedFields = (form: PostForm): Partial<PostForm> => ({
  ...contentOf(form),
  ...usedLanguages(form),
  image: form.image,
  waitingFiles: form.waitingFiles,
})

/** Whether the post waits for its date. Without one it is a draft again, and the same date brings the wait back. */
export const isScheduled = ({ scheduledEnabled, publishedScheduledStart }: Article) =>
  scheduledEnabled && Boolean(publishedScheduledStart)

/** The record as it is sent. */
export function postOf(form: PostForm): Article {
  const post: PostForm = { ...form, ...usedLanguages(form), scheduledEnabled: isScheduled(form) }
  return Object.assign(post, { image: undefined, waitingFiles: undefined })
}
