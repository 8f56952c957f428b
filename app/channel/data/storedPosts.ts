import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { sameSession } from '@/shell/session/sameSession'
import { createTurns, UNFINISHED } from '@/shell/update/intervals'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ChannelWrapper } from '../ChannelWrapper'
import { dropFromLists, STORED } from './articleLists'
import { articleStore } from './articleStore'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'

/** In milliseconds, from one channel to the next. */
const NEXT = 60_000

const inTurn = createTurns(({ channel }: ChannelWrapper) => channel.id)
/** The open channel isn't looked at: its screen loads it anew. */
function nextChannel() {
  const { activeChannelId } = channelStore.metaData()
  const others = channelStore
    .list()
    .filter(({ channel, articlesMetaData: lists }) => channel.id !== activeChannelId && lists.articleWrappers?.length)
  return inTurn(others)
}

/** Takes what was deleted out of one channel. */
async function look() {
  const { item: channelWrapper, rest } = nextChannel()
  if (!channelWrapper) return rest
  const ids = channelWrapper.articlesMetaData.articleWrappers!.slice(0, STORED).map(({ article }) => article.id)
  const asked = articleStore.order.ask()
  try {
    const infos = await sameSession(ContentDataService.findArticleInfos(ids))
    const present = new Set(infos.map(({ articleId }) => articleId))
    const gone = ids.filter((id) => !present.has(id) && articleStore.order.isNews(id, asked))
    for (const id of gone) dropFromLists(channelWrapper, id)
  } catch (error) {
    if (!ServerErrorService.notFound(error))
      reportFailure(error, 'ChannelCacheService: Error looking for deleted posts')
  }
  return rest
}

/**
 * Nothing tells of deleted posts. The first ones of each channel are stored for the next start, which can be without a line:
 * they are looked through in turn.
 */
export const storedPosts = {
  start: () => ZvUpdateService.onInterval('stored-posts', () => (document.hidden ? UNFINISHED : look()), NEXT),
  look,
}
