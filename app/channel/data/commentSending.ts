import { attachedFiles } from '@/document/upload/attachedFiles'
import { keptFiles } from '@/document/upload/keptFiles'
import { isPassing } from '@/document/upload/uploadFailures'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { isOutdated } from '@/shell/session/isOutdated'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { newCmId } from '@/ui/modal/newCmId'
import { tellArticleIsGone } from './articleGone'
import { articlePages } from './articlePages'
import { articleStore } from './articleStore'
import { channelLoading } from './channelLoading'
import { channelStore } from './channelStore'
import { comments } from './comments'
import { unsentComments, type UnsentComment } from './unsentComments'

const waitingIn = (articleId: Id) => unsentComments.of(articleId).filter(({ hasFailed }) => !hasFailed)

/** Sends what waits under a post one by one: everybody reads it in the order in which it was written. */
const sending = singleFlight(async (isOver, articleId: Id) => {
  for (let [next] = waitingIn(articleId); next && !isOver(); [next] = waitingIn(articleId)) await send(next, isOver)
})

async function placeOf({ channelId, articleId }: UnsentComment) {
  if (!channelStore.find(channelId)) await channelLoading.loadChannels()
  const channel = channelStore.find(channelId)
  if (!channel) throw Object.assign(new Error(`The channel ${channelId} is gone`), { status: 404 })
  return [channel, articleStore.find(articleId) ?? (await articlePages.loadArticle(channel, articleId))] as const
}

async function send(comment: UnsentComment, isOver: () => boolean) {
  const { articleId, channelId, text, cmId } = comment
  try {
    for (const file of comment.files)
      if (!file.galleryId && !(await attachedFiles.upload(file, { channelId })))
        comment.files = comment.files.filter((other) => other !== file) // its writer was still asked about it
    if (isOver() || !unsentComments.has(comment)) return
    const galleryIds = comment.files.map(({ galleryId }) => galleryId)
    const isEmpty = !text && !galleryIds.length
    const sent = !isEmpty && (await comments.createArticleComment(...(await placeOf(comment)), text, galleryIds, cmId))
    remove(comment)
    if (sent) appEvents.send('channel:comment-sent', { articleId, comment: sent })
  } catch (error) {
    fail(comment, error, isOver)
  }
}

function fail(comment: UnsentComment, error: unknown, isOver: () => boolean) {
  const endsSession = ServerErrorService.endsSession(error)
  if (isOver() && !endsSession) return
  const { hasEndedSession } = comment
  // What ends the next session as well has the fault itself, such as words that a firewall refuses.
  const isCutOff = endsSession ? !hasEndedSession : isPassing(error)
  unsentComments.change(comment, { hasFailed: true, isCutOff, hasEndedSession: hasEndedSession || endsSession })
  if (!ServerErrorService.notFound(error)) return
  unsentComments.forget(comment)
  tellArticleIsGone()
}

function remove(comment: UnsentComment) {
  unsentComments.remove(comment)
  void keptFiles.dropForgotten()
}

function sendAgain(comment: UnsentComment) {
  unsentComments.change(comment, { hasFailed: undefined, isCutOff: undefined })
  void sending.joinNext(comment.articleId)
}

/** Goes on with what the last run or session had no time for, and with what has found no server. */
function goOn() {
  for (const comment of unsentComments.all()) {
    if (isOutdated(comment.createdAt)) unsentComments.change(comment, { hasFailed: true })
    else if (comment.isCutOff || !comment.hasFailed) sendAgain(comment)
  }
}

/** Comments whose files are still on their way: they follow by themselves, whatever their writer does meanwhile. */
export const commentSending = {
  start() {
    const restore = () => unsentComments.restore(goOn)
    ZvUpdateService.afterStartup('unsent-comments', restore)
    ZvUpdateService.onSignInAndSignOut('unsent-comments', restore, unsentComments.clear)
    ZvUpdateService.onResumeOrOnline('unsent-comments', goOn)
  },
  send(comment: Pick<UnsentComment, 'channelId' | 'articleId' | 'text' | 'files'>, cmId = newCmId()) {
    unsentComments.add({ ...comment, cmId, createdAt: new Date().toISOString() })
    void sending.joinNext(comment.articleId)
  },
  sendAgain,
  delete(comment: UnsentComment) {
    comment.files.forEach(attachedFiles.cancel)
    remove(comment)
  },
}
