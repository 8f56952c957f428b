import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { UNFINISHED } from '@/shell/update/intervals'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { dropFromLists } from './articleLists'
import { articleStore } from './articleStore'
import { activeChannelId, channelCache, STORED } from './channelCache'
import { ContentDataService } from './ContentDataService'

/** In milliseconds. */
const INTERVAL = 60_000

/** The open channel isn't looked at: its screen loads it anew. */
const storedLists = () =>
  channelCache
    .list()
    .filter(({ channel }) => channel.id !== activeChannelId.value)
    .map((wrapper) => ({
      wrapper,
      ids: (wrapper.articlesMetaData.articleWrappers ?? []).slice(0, STORED).map(({ article }) => article.id),
    }))

/** Takes what was deleted out of all channels at once: a phone's radio wakes for each request. */
async function look() {
  const lists = storedLists()
  const ids = lists.flatMap((list) => list.ids)
  if (!ids.length) return
  const asked = articleStore.order.ask()
  try {
    const infos = await sameSession(ContentDataService.findArticleInfos(ids))
    const present = new Set(infos.map(({ articleId }) => articleId))
    const isGone = (id: Id) => !present.has(id) && articleStore.order.isNews(id, asked)
    for (const list of lists) for (const id of list.ids.filter(isGone)) dropFromLists(list.wrapper, id)
  } catch (error) {
    if (!ServerErrorService.notFound(error))
      reportFailure(error, 'ChannelCacheService: Error looking for deleted posts')
  }
}

/**
 * Nothing tells of deleted posts. The first ones of each channel are stored for the next start, which can be without a line.
 */
export const storedPosts = {
  start: () => ZvUpdateService.onInterval('stored-posts', () => (document.hidden ? UNFINISHED : look()), INTERVAL),
  look,
}
