import { plainTextOf } from '@/chat/composer/draftText'
import { t } from '@/shell/languages/texts'
import { watchSession } from '@/shell/session/sameSession'
import { giveBackText } from '@/ui/modal/giveBackText'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { ChannelWrapper } from './ChannelWrapper'
import { ChannelCacheService } from './data/ChannelCacheService'
import { isWriter } from './data/channelRules'
import { unsentPosts, type UnsentPost } from './data/unsentPosts'

/** Opens the editor for a new post: owners and authors write with the full one, all others with the short one. */
export async function createPostIn(channelWrapper: ChannelWrapper) {
  if (!ChannelCacheService.currentUserMayCreatePostOrArticle(channelWrapper)) return
  const dialog = isWriter(channelWrapper)
    ? ZvModalService.showEditChannelArticle({ channelWrapper })
    : ZvModalService.showEditSimplePost({ channelWrapper })
  await openDialog(dialog)
}

/** The channels in which the user may write. */
export const findWritable = () =>
  ChannelCacheService.getCachedChannels().filter(ChannelCacheService.currentUserMayCreatePostOrArticle)

/** Asks nobody who has only one to choose from. */
async function chooseChannel() {
  const [first, ...others] = findWritable()
  if (first && !others.length) return first
  return openDialog(ZvModalService.showChooseChannel())
}

/** Asks for a channel before a new post, in places that belong to none. */
export async function createPost() {
  const channelWrapper = await chooseChannel()
  if (channelWrapper) await createPostIn(channelWrapper)
}

/** Gives the words of a post back whose writer can't write in any channel any more. */
async function giveBack(post: UnsentPost) {
  const hasLeft = watchSession()
  const texts = Object.values(post.article.languages).flatMap(({ heading, subHeading, teaserText, contentText }) => [
    heading,
    subHeading,
    teaserText,
    plainTextOf(contentText),
  ])
  await giveBackText(t('channel.popup.title.lost_post'), texts.filter(Boolean).join('\n'))
  if (!hasLeft()) unsentPosts.remove(post)
}

/** Goes on with a post that the server doesn't have as it is. When its channel has gone it can come into another one. */
export async function editUnsentPost(post: UnsentPost) {
  const { channelId, article } = post
  const held = ChannelCacheService.getChannelWrapper(channelId)
  if (!held && !mayCreatePosts()) return giveBack(post)
  const channelWrapper = held ?? (await chooseChannel())
  if (!channelWrapper) return
  const articleWrapper = ChannelCacheService.findArticle(article.id) ?? { article, languagesArticleDocuments: {} }
  const show = article.simplePost ? ZvModalService.showEditSimplePost : ZvModalService.showEditChannelArticle
  await openDialog(show({ channelWrapper, articleWrapper }))
}

export const mayCreatePosts = () => findWritable().length > 0
