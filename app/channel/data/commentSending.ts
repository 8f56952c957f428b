import { plainTextOf } from '@/chat/composer/draftText'
import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { createOutbox } from '@/shell/outbox/createOutbox'
import type { Waiting } from '@/shell/outbox/waitingItems'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import { giveBackText } from '@/ui/modal/giveBackText'
import { newCmId } from '@/shell/http/newCmId'
import { tellArticleIsGone } from './articleGone'
import * as articlePages from './articlePages'
import { articleStore } from './articleStore'
import { needChannel } from './channelCache'
import * as comments from './comments'
import { unsentComments, type UnsentComment } from './unsentComments'

/** The fields for comments on screen: each takes back what the server refuses, unless something else stands there. */
const fields = new Map<Id, (comment: UnsentComment) => boolean>()

async function placeOf({ channelId, articleId }: UnsentComment) {
  const channel = await needChannel(channelId)
  return [channel, articleStore.find(articleId) ?? (await articlePages.loadArticle(channel, articleId))] as const
}

async function deliver(comment: UnsentComment, isOver: () => boolean) {
  const { channelId } = comment
  for (const file of comment.files)
    if (!file.galleryId && !(await attachedFiles.upload(file, { channelId })))
      comment.files = comment.files.filter((other) => other !== file) // its writer was still asked about it
  if (isOver() || !unsentComments.has(comment)) return
  await create(comment)
  void keptFiles.dropForgotten()
}

async function create(comment: UnsentComment) {
  const { articleId, text, files, cmId } = comment
  const galleryIds = files.map(({ galleryId }) => galleryId)
  if (!text && !galleryIds.length) return
  /** What only needs a line follows by itself, and nobody hears of it on another screen. */
  const tells = (error: unknown) => fields.has(articleId) && !ServerErrorService.isPassing(error)
  const sent = await comments.createArticleComment(...(await placeOf(comment)), text, galleryIds, cmId, tells)
  appEvents.send('channel:comment-sent', { articleId, comment: sent })
}

function refused(comment: UnsentComment, error?: unknown) {
  const isSent = comment.files.every(({ galleryId }) => galleryId) // else it is a file that can't be sent
  const isGone = ServerErrorService.notFound(error)
  if (isSent && fields.get(comment.articleId)?.(comment)) unsentComments.remove(comment)
  else if (isGone && fields.has(comment.articleId)) unsentComments.forget(comment) // on screen it can still be copied
  else if (isGone && giveBackAt(comment.articleId)) return
  if (isGone) tellArticleIsGone()
}

/** Gives back what the user has said about a post that has gone. False when there are no words. */
function giveBackAt(articleId: Id) {
  const lost = unsentComments.of(articleId)
  const hasLeft = watchSession()
  const drop = () => void (hasLeft() || lost.forEach(remove))
  for (const comment of lost) unsentComments.change(comment, { hasFailed: true, isCutOff: false }) // no other try can help
  const text = lost.map((comment) => plainTextOf(comment.text).trim()).join('\n')
  if (text) void giveBackText(t('channel.popup.title.lost_comment'), text).then(drop)
  else drop()
  return Boolean(text)
}

function remove(comment: UnsentComment) {
  comment.files.forEach(attachedFiles.cancel)
  unsentComments.remove(comment)
  void keptFiles.dropForgotten()
}

const outbox = createOutbox(unsentComments, deliver, { refused })

/** Sends what people say about posts, whatever they do meanwhile. */
export const commentSending = {
  start: outbox.start,
  send: (comment: Omit<UnsentComment, keyof Waiting>, cmId = newCmId()) => void outbox.send({ ...comment, cmId }),
  sendAgain: (comment: UnsentComment) => void outbox.sendAgain(comment),
  delete: remove,
  giveBackAt,
  /** The returned function ends it. */
  takeBackAt(articleId: Id, takeBack: (comment: UnsentComment) => boolean) {
    fields.set(articleId, takeBack)
    return () => void (fields.get(articleId) === takeBack && fields.delete(articleId))
  },
}
