import { reactive } from 'vue'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { articleStore } from './articleStore'
import { getArticleDisplayName } from './articleTexts'
import type { Article } from './Channel'
import { ContentDataService } from './ContentDataService'

const LOADING = 'common.text.loading'
const GONE = 'mynotifications.label.does_not_exist_anymore'
const FAILED = 'common.label.loading_error'

type PostInfo = Pick<Article, 'languages' | 'showAuthorEnabled'>

/** What the server has said of posts that nobody else here holds: the post, or the text in place of its name. */
const answers = reactive(new Map<Id, PostInfo | TextKey>())

export const postIdOf = ({ type, id, parentId }: NotificationHistoryEntry) =>
  type === 'articlePublished' ? id : parentId

function postOf(entry: NotificationHistoryEntry) {
  const id = postIdOf(entry)
  return id ? (articleStore.find(id)?.article ?? answers.get(id) ?? LOADING) : GONE
}

function nameOf(entry: NotificationHistoryEntry) {
  const post = postOf(entry)
  return typeof post === 'string' ? t(post) : getArticleDisplayName(post)
}

/** Whether the author of a post is named; not while the post is unknown. */
function showsAuthor(entry: NotificationHistoryEntry) {
  const post = postOf(entry)
  return typeof post !== 'string' && post.showAuthorEnabled
}

/** Asks in one call for the posts of these entries that aren't known yet. */
async function load(entries: NotificationHistoryEntry[]) {
  const wanted = entries.filter(({ topType }) => topType === 'channel').flatMap((entry) => postIdOf(entry) ?? [])
  const missing = [...new Set(wanted)].filter((id) => !articleStore.find(id) && typeof answers.get(id) !== 'object')
  if (!missing.length) return
  try {
    const posts = new Map(
      (await ContentDataService.findArticleInfos(missing)).map((info) => [info.articleId, info] as const),
    )
    for (const id of missing) answers.set(id, posts.get(id) ?? GONE)
  } catch (error) {
    const isGone = ServerErrorService.notFound(error)
    if (!isGone) zvRemoteLogger.error('NotificationListService: Error loading the names of posts', error)
    for (const id of missing) answers.set(id, isGone ? GONE : FAILED)
  }
}

/** Posts by which the list of news calls comments and likes. */
export const postNames = { nameOf, showsAuthor, load, forget: () => answers.clear() }
