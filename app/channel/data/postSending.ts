import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import { UnfitFile } from '@/document/upload/uploadFailures'
import { UploadService } from '@/document/upload/UploadService'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { createOutbox } from '@/shell/outbox/createOutbox'
import type { Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { mergeRecords } from '@/tenant/mergeChanges'
import { renameKept } from '@/ui/modal/keptForm'
import { newCmId } from '@/shell/http/newCmId'
import { saveMerged } from '@/ui/modal/saveMerged'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import { haveSameTextsChanged } from '../edit/mergePost'
import { contentOf, keptNameOf } from '../edit/postForm'
import { fileArticle } from './articleLists'
import * as articleMarks from './articleMarks'
import type { Article } from './Channel'
import { needChannel } from './channelCache'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'
import { findUnsent, unsentPosts, type UnsentPost } from './unsentPosts'

export type PostToSend = Omit<UnsentPost, keyof Waiting> & {
  /** `before` is the server's newest record: nobody needs to ask for it again. */
  isMerged?: boolean
  /** There was no line a moment ago: nobody waits for it. */
  isOutOfReach?: boolean
}

/** Those that were merged with the server's newest record a moment ago. */
const merged = new Set<Id>()

/** Fails as the server does when somebody has written the same text: only their writer can decide which one stays. */
function merge(before: Article, edited: Article, newest: Article) {
  if (!haveSameTextsChanged(before, edited, newest)) return mergeRecords(before, edited, newest)
  const details = { lastModified: newest.lastModified }
  throw Object.assign(new Error('Somebody else has changed the same text'), {
    status: 409,
    data: { status: { details } },
  })
}

function saveText({ cmId, article, before, image, channelId }: UnsentPost) {
  const edited = { ...article, imageUpdated: Boolean(image) }
  const { id } = edited
  if (!id) return ContentDataService.createArticle(channelId, edited)
  return saveMerged({
    before,
    edited,
    load: async () => (merged.delete(cmId) || !before ? undefined : ContentDataService.loadArticle(channelId, id)),
    isReplacing: false,
    merge,
    send: (post) => ContentDataService.updateArticle(channelId, post),
  })
}

/** Brings the server the files that it doesn't have yet, which stand in the post by the names under which they are kept. */
async function sendFiles(post: UnsentPost) {
  const { channelId, documents = {} } = post
  for (const [language, files] of Object.entries(documents))
    for (const file of files) {
      const ids = post.article.languagesDocumentGalleryIds[language] ?? []
      if (!file.keptAs || !ids.includes(file.keptAs)) continue
      const stored = file.galleryId ? file : await sameSession(attachedFiles.upload(file, { channelId }))
      const now = ids.flatMap((id) => (id === file.keptAs ? (stored?.galleryId ?? []) : id))
      const languagesDocumentGalleryIds = { ...post.article.languagesDocumentGalleryIds, [language]: now }
      unsentPosts.change(post, { article: { ...post.article, languagesDocumentGalleryIds } })
    }
}

/** A post that was new when its editing began, and is on the server by now. */
const basedOn = (saved: Article, edited: Article) => ({ article: { ...saved, ...contentOf(edited) }, before: saved })

/** As the writer has decided, else as it is now. */
const isForVisitors = ({ article: { publicEnabled }, before }: UnsentPost, saved: Article) =>
  publicEnabled === Boolean(before?.publicEnabled) ? saved.publicEnabled : publicEnabled

/** Takes note of what the server has now, also for what the writer has put in its place meanwhile. */
function noteSaved(post: UnsentPost, saved: Article) {
  const newer = unsentPosts.has(post) ? undefined : unsentPosts.find(post.cmId)
  const { publicEnabled } = saved
  if (newer)
    unsentPosts.change(
      newer,
      newer.article.id ? { before: { ...post.article, publicEnabled } } : basedOn(saved, newer.article),
    )
  else unsentPosts.change(post, { article: saved, isSaved: true, isPublic: isForVisitors(post, saved) })
}

async function sendPicture({ article: { id, channelId }, image }: UnsentPost) {
  const file = await keptFiles.find(image!.keptAs!)
  if (!file) throw new UnfitFile(`The picture of post ${id} is gone`)
  await sameSession(UploadService.uploadKeptImage(ImageUrlService.channelArticlePreviewUpload(channelId, id), file))
}

/**
 * Shows the post to visitors, or no longer. The public area only takes new texts when it is told again; somebody else can have
 * taken the post out of it meanwhile.
 */
async function showToVisitors(wrapper: ChannelWrapper, { article }: ArticleWrapper, isPublic: boolean) {
  const { id, channelId, publicEnabled } = article
  const answer = await sameSession(ContentDataService.makeArticlePublic(channelId, id, isPublic, article)).catch(
    (error) => {
      if (isPublic !== publicEnabled || !ServerErrorService.changedSince(error)) throw error
    },
  )
  if (answer) fileArticle(wrapper, answer)
}

/** Each step is noted: the next try goes on from there. */
async function deliver(post: UnsentPost, isOver: () => boolean): Promise<ArticleWrapper | undefined> {
  const isDropped = () => isOver() || !unsentPosts.has(post)
  const wrapper = await needChannel(post.channelId)
  const isNew = !post.article.id
  if (!post.isSaved) {
    await sendFiles(post)
    if (isDropped()) return undefined
    noteSaved(post, await sameSession(saveText(post)))
  }
  if (isDropped()) return undefined
  const saved = unsentPosts.find(post.cmId)! // a sign-in makes them anew
  if (saved.image) {
    await sendPicture(saved)
    unsentPosts.change(saved, { image: undefined })
    void keptFiles.dropForgotten()
  }
  if (isDropped()) return undefined
  let articleWrapper = fileArticle(wrapper, saved.article)
  const { publicEnabled } = saved.article
  const { isPublic = publicEnabled } = saved
  if (isPublic || publicEnabled) await showToVisitors(wrapper, articleWrapper, isPublic)
  if (post.publishes) articleWrapper = await articleMarks.publishArticle(wrapper, articleWrapper)
  if (!isNew) {
    appEvents.send('update:article-changed')
    void newestPosts.refresh()
  }
  renameKept(keptNameOf({ ...saved.article, id: '', cmId: post.cmId }), keptNameOf(saved.article))
  appEvents.send('channel:post-sent', { post, articleWrapper })
  return articleWrapper
}

/** Their editors are still open. */
const awaited = new Set<Id>()

/** A post that was deleted meanwhile can still become a new one. */
function refused(post: UnsentPost, error?: unknown) {
  if (awaited.has(post.cmId) || !post.article.id || !ServerErrorService.notFound(error)) return
  const cmId = newCmId()
  unsentPosts.remove(post)
  unsentPosts.add({ ...post, cmId, article: { ...post.article, id: '', cmId }, before: undefined, isSaved: false })
}

const outbox = createOutbox(unsentPosts, deliver, { refused })

interface Outcome {
  articleWrapper?: ArticleWrapper
  error?: unknown
  left?: UnsentPost
}

/** A post comes out as its writer has left it: what is still to be saved of it goes before, and stays here when that fails. */
async function bringOut(post: UnsentPost): Promise<Outcome> {
  unsentPosts.change(post, { publishes: true })
  try {
    return { articleWrapper: await outbox.sendAgain(post) }
  } catch (error) {
    return { error, left: post }
  }
}

/** Sends what editors of posts have saved, whatever they do meanwhile. */
export const postSending = {
  start: outbox.start,
  /** Its writer has thought better of it. */
  drop(post: UnsentPost) {
    unsentPosts.remove(post)
    void keptFiles.dropForgotten()
  },
  /**
   * Resolves with nothing when it takes longer: the post says that it waits, and follows by itself. What the server refuses
   * before comes back as `left`, as its editor is still open. `noteStored` hears whether the post is stored here.
   */
  async send(
    { isMerged, isOutOfReach, ...post }: PostToSend,
    noteStored?: (isStored: boolean) => void,
  ): Promise<Outcome> {
    const { article } = post
    const held = findUnsent(article)
    if (held && post.isSaved) return bringOut(held)
    const cmId = held?.cmId ?? ((!article.id && article.cmId) || newCmId())
    const known = held?.article.id && !article.id ? basedOn(held.article, article) : undefined
    if (isMerged) merged.add(cmId)
    if (!isOutOfReach) awaited.add(cmId)
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    const { channelId } = post // of one that has lost its channel it is another one now
    const whole = article.id ? article : { publishTimezone: timeZone, ...article, channelId, cmId }
    const sending = outbox.send({ ...post, article: whole, ...known, cmId })
    noteStored?.(true)
    if (isOutOfReach) return {}
    try {
      return { articleWrapper: await sending }
    } catch (error) {
      noteStored?.(false)
      const left = unsentPosts.find(cmId)
      // One that was here before stays: its editor can end without a word.
      if (left && (!held || left.isSaved)) unsentPosts.remove(left)
      return { error, left }
    } finally {
      awaited.delete(cmId)
    }
  },
}
