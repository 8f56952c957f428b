/*
 * Puts together the menu of an opened post from what this user may do with it and the state the
 * post is in. Small functions each answer with one entry or a few, or with false where the entry
 * doesn't apply, and `articleActions` sets them in order. Labels are chosen when the menu is
 * built, while the work itself is left to the services and starts when an entry is chosen.
 * Visitors, who come without a channel, get only the ways to pass the post on.
 */
import { Config } from '@/shell/config'
import { t, type TextKey, type KeyUnder } from '@/shell/languages/texts'
import type { IconName } from '@/ui/directives/ZvIcon.vue'
import type { SheetAction } from '@/ui/modal/showActions'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { ArticleService } from '../ArticleService'
import type { ArticleWrapper, ChannelWrapper } from '../ChannelWrapper'
import * as articleDates from '../data/articleDates'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { isWriter, mayManage, mayShowToVisitors } from '../data/channelRules'

export interface OpenedArticle {
  /** The post's channel; visitors have none. */
  channelWrapper?: ChannelWrapper
  articleWrapper: ArticleWrapper
  /** The user writes in the channel or has written the post. */
  mayEdit: boolean
}
/**
 * False and undefined stand for an entry that isn't offered. They stay in the list, so whoever
 * takes it must skip them.
 */
type Offer = SheetAction | false | undefined

/**
 * The text is translated at once, in the language in use when the menu is built.
 */
const action = (key: TextKey, icon: IconName, run: () => unknown): SheetAction => ({ text: t(key), icon, run })

/** What owners and administrators do with a post in a channel of news. */
function markActions(wrapper: ChannelWrapper, articleWrapper: ArticleWrapper, mayEdit: boolean): Offer[] {
  const { accentuateEnabled, importantEnabled, pinEnabled, published } = articleWrapper.article
  // Lasting information has no such marks, not even for its owners.
  if (!mayManage(wrapper) || wrapper.channelType === 'static_content') return []
  // The type admits just the three methods that take the same arguments. Calling through
  // `ArticleService[change]` keeps the service as `this`.
  const mark = (
    key: KeyUnder<'channel.label'>,
    icon: IconName,
    change: keyof typeof ArticleService & ('highlight' | 'markAsImportant' | 'pinToTop'),
  ) => action(`channel.label.${key}`, icon, () => ArticleService[change](wrapper, articleWrapper, mayEdit))
  // Each entry names the opposite of the present state, and one method serves both directions:
  // with `pinEnabled` set the text is "unpin", otherwise "pin to top". Only published posts can be
  // pinned.
  return [
    mark(accentuateEnabled ? 'remove_highlight_article' : 'highlight_article', 'heroSmall', 'highlight'),
    mark(importantEnabled ? 'remove_important_article' : 'important_article', 'importantSmall', 'markAsImportant'),
    published && mark(pinEnabled ? 'unpin' : 'pin_to_top', 'pinSmall', 'pinToTop'),
  ]
}

function publicAction(wrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Offer {
  // This right doesn't depend on the channel, so no wrapper is passed.
  if (!mayShowToVisitors()) return false
  return articleWrapper.article.publicEnabled
    ? action('channel.label.dont_show_post_in_public_area', 'globeSmall', () =>
        ArticleService.makeArticlePrivate(wrapper, articleWrapper),
      )
    : action('channel.label.show_post_in_public_area', 'globeSmall', () =>
        ArticleService.makeArticlePublic(wrapper, articleWrapper),
      )
}

function publishAction(wrapper: ChannelWrapper, articleWrapper: ArticleWrapper, mayEdit: boolean): Offer {
  const { published, scheduledEnabled } = articleWrapper.article
  // Leaves only drafts that are neither out nor waiting for their date. In a channel for everyone
  // publishing isn't offered at all.
  if (!mayEdit || wrapper.channelType === 'channel_for_everyone' || published || scheduledEnabled) return false
  // The date changes only text and icon, for both entries call the same `publish`. A start in 2100
  // reads as scheduling; one in 2020 has passed and reads as publishing now.
  const [name, icon] = articleDates.isAhead(articleWrapper.article)
    ? (['publish_scheduled', 'schedule'] as const)
    : (['publish_now', 'post'] as const)
  return action(`common.button.${name}`, icon, () => ArticleService.publish(wrapper, articleWrapper))
}

function unpublishAction(wrapper: ChannelWrapper, articleWrapper: ArticleWrapper): Offer {
  const { published, scheduledEnabled, publishedScheduledStart: start } = articleWrapper.article
  // Asks for a writer of the channel, not for `mayEdit`: whoever merely wrote the post can delete
  // it but not withdraw it. A post that still waits for its date can be withdrawn as well.
  if (!isWriter(wrapper) || !(published || scheduledEnabled)) return false
  const unpublish = () => ArticleService.unpublish(wrapper, articleWrapper)
  return {
    ...action(start ? 'common.button.unpublish_scheduled' : 'common.button.unpublish', 'revertSmall', unpublish),
    isNegative: true,
  }
}

/** Ways to pass the post on, for everybody who sees it, visitors too. */
function passOnActions({ channelWrapper, articleWrapper }: OpenedArticle, event: Event): Offer[] {
  const { id, channelId, publicEnabled } = articleWrapper.article
  // Must be read now: the browser resets `currentTarget` once the event has been handled, and
  // printing starts only later, from the menu.
  const button = event.currentTarget as Element
  // The method is taken off its service and called alone, so neither of the two may rely on
  // `this`. Members get a link into the app, visitors one to the public page.
  const linkTo = channelWrapper ? ChannelCacheService.getArticleLink : ChannelCacheService.getPublicLink
  return [
    action('channel.label.copy_post_link', 'copySmall', () =>
      ZvUtilsService.copyTextToClipboard(linkTo(channelId, id)),
    ),
    publicEnabled &&
      action('channel.label.share_post', 'shareSmall', () =>
        ChannelCacheService.shareArticle(channelId, articleWrapper),
      ),
    Config.IsBuildTargetBrowser &&
      action('channel.label.print_post', 'printSmall', () => ArticleService.printArticle(event, button)),
  ]
}

/** What the menu of an opened post offers to this user, in its order. `deleted` is told when the post is gone. */
export function articleActions(opened: OpenedArticle, event: Event, deleted: () => void) {
  const { channelWrapper, articleWrapper, mayEdit } = opened
  const passOn = passOnActions(opened, event)
  // From here on a channel is certain, which the functions below require.
  if (!channelWrapper) return passOn
  const isSubscribed = articleWrapper.article.notificationActive
  // `deleted` is called only when the service reports success, so the dialog stays open if the
  // post is still there.
  const remove = async () => (await ArticleService.deleteArticle(channelWrapper, articleWrapper)) && deleted()
  // The order here is the order on the screen: publishing comes first, and the entries that take
  // something away come last.
  return [
    publishAction(channelWrapper, articleWrapper, mayEdit),
    ...markActions(channelWrapper, articleWrapper, mayEdit),
    publicAction(channelWrapper, articleWrapper),
    action(
      isSubscribed ? 'channel.label.unsubscribe_post' : 'channel.label.subscribe_post',
      isSubscribed ? 'alarmSmallInactive' : 'alarmSmall',
      () => ArticleService.subscribeOrUnsubscribeArticle(channelWrapper, articleWrapper),
    ),
    ...passOn,
    unpublishAction(channelWrapper, articleWrapper),
    mayEdit && { ...action('channel.link.label.delete_post', 'delete', remove), isNegative: true },
  ]
}
