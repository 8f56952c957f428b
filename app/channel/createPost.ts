import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { ChannelWrapper } from './ChannelWrapper'
import { ChannelCacheService } from './data/ChannelCacheService'
import { isWriter } from './data/channelRules'

/** Opens the editor for a new post: owners and authors write with the full one, all others with the short one. */
export async function createPostIn(channelWrapper: ChannelWrapper) {
  if (!ChannelCacheService.currentUserMayCreatePostOrArticle(channelWrapper)) return
  const dialog = isWriter(channelWrapper)
    ? ZvModalService.showEditChannelArticle({ channelWrapper })
    : ZvModalService.showEditSimplePost({ channelWrapper })
  await openDialog(dialog, 'createPost: Error opening the editor')
}

/** Asks for a channel before a new post, in places that belong to none. */
export async function createPost() {
  const dialog = ZvModalService.showChooseChannel()
  const channelWrapper = await openDialog(dialog, 'createPost: Error opening the choice of a channel')
  if (channelWrapper) await createPostIn(channelWrapper)
}

export const mayCreatePosts = () =>
  ChannelCacheService.getContentMetaData().cachedChannelWrappers.some(
    ChannelCacheService.currentUserMayCreatePostOrArticle,
  )
