import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { ChannelWrapper } from './ChannelWrapper'
import { ChannelCacheService } from './data/ChannelCacheService'

const writesArticles = (wrapper: ChannelWrapper) =>
  wrapper.isCurrentUserChannelOwner || wrapper.isCurrentUserChannelAuthor

/** Owners and authors write with the full editor, all others with the short one. */
export async function createPostIn(channelWrapper: ChannelWrapper) {
  if (!ChannelCacheService.currentUserMayCreatePostOrArticle(channelWrapper)) return
  const dialog = writesArticles(channelWrapper)
    ? ZvModalService.showEditChannelArticle({ channelWrapper })
    : ZvModalService.showEditSimplePost({ channelWrapper })
  await openDialog(dialog, 'createPost: Error opening the editor')
}

/** For the places that belong to no channel. */
export async function createPost() {
  const dialog = ZvModalService.showChooseChannel()
  const channelWrapper = await openDialog(dialog, 'createPost: Error opening the choice of a channel')
  if (channelWrapper) await createPostIn(channelWrapper)
}

export const mayCreatePosts = () =>
  ChannelCacheService.getContentMetaData().cachedChannelWrappers.some(
    ChannelCacheService.currentUserMayCreatePostOrArticle,
  )
