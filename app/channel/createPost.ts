import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { ChannelWrapper } from './ChannelWrapper'
import { ChannelCacheService } from './data/ChannelCacheService'
import { isWriter } from './data/channelRules'
import type { UnsentPost } from './data/unsentPosts'

/** Opens the editor for a new post: owners and authors write with the full one, all others with the short one. */
export async function createPostIn(channelWrapper: ChannelWrapper) {
  if (!ChannelCacheService.currentUserMayCreatePostOrArticle(channelWrapper)) return
  const dialog = isWriter(channelWrapper)
    ? ZvModalService.showEditChannelArticle({ channelWrapper })
    : ZvModalService.showEditSimplePost({ channelWrapper })
  await openDialog(dialog, 'createPost: Error opening the editor')
}

const chooseChannel = () =>
  openDialog(ZvModalService.showChooseChannel(), 'createPost: Error opening the choice of a channel')

/** Asks for a channel before a new post, in places that belong to none. */
export async function createPost() {
  const channelWrapper = await chooseChannel()
  if (channelWrapper) await createPostIn(channelWrapper)
}

/** Goes on with a post that the server doesn't have as it is. When its channel has gone it can come into another one. */
export async function editUnsentPost({ channelId, article }: UnsentPost) {
  const channelWrapper = ChannelCacheService.getChannelWrapper(channelId) ?? (await chooseChannel())
  if (!channelWrapper) return
  const articleWrapper = ChannelCacheService.findArticle(article.id) ?? { article, languagesArticleDocuments: {} }
  const show = article.simplePost ? ZvModalService.showEditSimplePost : ZvModalService.showEditChannelArticle
  await openDialog(show({ channelWrapper, articleWrapper }), 'createPost: Error opening the editor')
}

export const mayCreatePosts = () =>
  ChannelCacheService.getContentMetaData().cachedChannelWrappers.some(
    ChannelCacheService.currentUserMayCreatePostOrArticle,
  )
