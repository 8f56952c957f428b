import { reactive } from 'vue'
import type { Id } from '@/shell/records'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { subjects, type PostInfo } from '@/shell/subjects'

const LOADING = 'common.text.loading'
const GONE = 'mynotifications.label.does_not_exist_anymore'
const FAILED = 'common.label.loading_error'

/** What the server has said of posts that nobody else here holds: the post, or the text in place of its name. */
const answers = reactive(new Map<Id, PostInfo | string>())

export const postIdOf = ({ type, id, parentId }: NotificationHistoryEntry) =>
  type === 'articlePublished' ? id : parentId

function postOf(entry: NotificationHistoryEntry) {
  const id = postIdOf(entry)
  return id ? (subjects.channel?.findPost(id) ?? answers.get(id) ?? LOADING) : GONE
}

function nameOf(entry: NotificationHistoryEntry) {
  const post = postOf(entry)
  return typeof post === 'string' ? t(post) : post.name
}

/** Whether the author of a post is named; not while the post is unknown. */
function showsAuthor(entry: NotificationHistoryEntry) {
  const post = postOf(entry)
  return typeof post !== 'string' && post.showAuthor
}

/** Asks in one call for the posts of these entries that aren't known yet. */
async function load(entries: NotificationHistoryEntry[]) {
  const channels = subjects.channel
  const wanted = entries.filter(({ type }) => type.startsWith('article')).flatMap((entry) => postIdOf(entry) ?? [])
  const missing = [...new Set(wanted)].filter((id) => !channels?.findPost(id) && typeof answers.get(id) !== 'object')
  if (!channels || !missing.length) return
  try {
    const posts = await channels.loadPosts(missing)
    for (const id of missing) answers.set(id, posts.get(id) ?? GONE)
  } catch (error) {
    const isGone = ServerErrorService.notFound(error)
    if (!isGone) zvRemoteLogger.error('NotificationListService: Error loading the names of posts', error)
    for (const id of missing) answers.set(id, isGone ? GONE : FAILED)
  }
}

export const postNames = { nameOf, showsAuthor, load, forget: () => answers.clear() }
