/*
 * Prepares everything the dialog of an opened post needs: the rights of its reader, the marks in
 * its header and the handlers of its buttons. Two flags steer the setup: previews and visitors
 * leave no trace of reading, and visitors get no channel to act on. While a live post is shown it
 * is marked as read once and loaded anew from time to time, and it closes when its channel is
 * lost. The post's wrapper is the shared object of the lists, so changes made here show there too.
 */
import { computed, reactive } from 'vue'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NavigationService } from '@/navigation/NavigationService'
import { useDialogAddress } from '@/navigation/useDialogAddress'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { UNFINISHED } from '@/shell/update/intervals'
import { useOnceSeen, useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { showActions } from '@/ui/modal/showActions'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ArticleService } from '../ArticleService'
import { dropIfGone, tellArticleIsGone } from '../data/articleGone'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { isWriter, mayRewrite, seesReaders } from '../data/channelRules'
import { isCommentWritten } from '../data/unsentComments'
import type { ShowArticleParameters } from '../dialogs'
import { newsMarks } from '../post/newsMarks'
import { marksOf } from '../post/postMarks'
import { articleActions } from './articleActions'

/** One post, opened: what its reader may do with it, and what the server hears of the reading. */
export function useShowChannelArticleController(parameters: ShowArticleParameters, closeModal: CloseModal) {
  const { isPreview = false, showForPublicArea = false } = parameters
  // The proxy writes through to the object that was handed in; a copy would cut the dialog off
  // from changes made to the post elsewhere.
  const articleWrapper = reactive(parameters.articleWrapper)
  const { channelId } = articleWrapper.article
  // Stays undefined for visitors even if a channel was handed over. Whatever follows and needs a
  // channel is skipped by that, so this must not be merged with `shownChannel`, which serves for
  // display only.
  const channelWrapper = showForPublicArea
    ? undefined
    : (parameters.channelWrapper ?? ChannelCacheService.getChannelWrapper(channelId))
  const shownChannel = parameters.channelWrapper ?? channelWrapper
  const isLive = !isPreview && !showForPublicArea

  // Writers of the channel may edit, and so may the author of this post without being a writer.
  // Visitors are ruled out before any user ids are compared.
  const mayEdit = computed(
    () =>
      !showForPublicArea &&
      (isWriter(channelWrapper) || articleWrapper.article.authorUserId === UserService.getUserId()),
  )
  // Stricter than `mayEdit`: the rules of the channel must also allow this post to be rewritten.
  const hasEditor = computed(
    () => mayEdit.value && channelWrapper && mayRewrite(channelWrapper, articleWrapper.article),
  )

  // The marks of news stay on the opened post, while its card no longer shows them.
  const news = newsMarks(articleWrapper)
  const marks = computed(() => {
    const { article } = articleWrapper
    // A preview shows the post as it will look once it is out: a draft without a schedule counts
    // as published, while a scheduled one keeps its own state. The change is made on a copy, never
    // on the post.
    const published = article.published || (isPreview && !article.scheduledEnabled)
    const others = marksOf({ article: { ...article, published }, languagesArticleDocuments: {} }, showForPublicArea)
    return [...news, ...others]
  })

  // Without a channel only the badges on the post itself are cleared. The statistics are not
  // waited for, so the badge of the channel is reset at once.
  function read() {
    ChannelCacheService.clearArticleBadges(articleWrapper)
    if (!channelWrapper) return
    void ChannelCacheService.markArticleAsReadForStatistics(channelWrapper, articleWrapper)
    BadgeCacheService.resetBadgeChannelArticleNewForOneArticle(channelWrapper, articleWrapper)
  }

  // Visitors get an address too, as their links open posts as well; only a preview has none.
  if (!isPreview)
    useDialogAddress({
      key: 'articleId',
      id: articleWrapper.article.id,
      // Title and screen are functions, so they are worked out when they are needed and follow a
      // renamed post or a changed route.
      title: () => ChannelCacheService.getArticleDisplayName(articleWrapper.article),
      // For visitors every page with posts opens them.
      screen: () =>
        showForPublicArea || router.currentRoute.value.params.channelId === channelId
          ? undefined
          : { name: 'home.main.content', params: { channelId } },
    })
  // The comments have taken note of what is new by then.
  if (isLive) useOnceSeen(`article/${articleWrapper.article.id}`, read)
  if (channelWrapper) {
    // The refresh doesn't reject: either `dropIfGone` deals with a post that no longer exists, or
    // `UNFINISHED` is handed back as the result.
    const { id } = articleWrapper.article
    // An older post is in no list that is loaded anew.
    const refresh = () =>
      ChannelCacheService.loadArticle(channelWrapper, id).catch(
        (error: unknown) => dropIfGone(error, channelWrapper, id) || UNFINISHED,
      )
    // Only the repeated loading is kept from previews; the two calls below run for them as well
    // when the channel is known.
    if (isLive) useRefreshWhileShown(`article/${id}`, refresh)
    void ChannelCacheService.refreshDocumentInfos(articleWrapper)
    if (seesReaders(channelWrapper)) void ChannelCacheService.loadReach(channelWrapper)
  }
  const { backgroundColor, backgroundColorLight } = shownChannel ?? {}
  if (backgroundColorLight) TenantConfigurationService.pushThemeColorToStack(backgroundColorLight, backgroundColor)
  appEvents.use('close-article-modal', () => closeModal())

  /** The way home from a lost channel leaves a comment in sight: it can still be copied. */
  let staysOnWayHome = false
  // While the flag is set, a request to close is answered with true and the dialog stays open.
  const cancel = () => staysOnWayHome || closeModal()
  appEvents.use('channel:clearcache', (lost) => {
    // The event is sent for any channel, so a dialog on a post of another one must ignore it.
    if (!isLive || lost.channelId !== channelId) return
    staysOnWayHome = isCommentWritten(articleWrapper.article.id)
    // The flag holds only until the running code has ended. A later press on the close button
    // therefore works as usual, even with the comment still unsent.
    if (staysOnWayHome) queueMicrotask(() => (staysOnWayHome = false))
    else closeModal()
    // The reader is told in both cases, whether the dialog stays or closes.
    tellArticleIsGone()
  })

  async function editArticle() {
    if (!channelWrapper) return
    const { id, simplePost } = articleWrapper.article
    // Loading begins before the editor opens but isn't waited for: the editor starts with the post
    // at hand and receives the newest one through `renewed`.
    const newest = ChannelCacheService.loadArticle(channelWrapper, id)
    const renewed = newest.then((post) => ({ articleWrapper: post }))
    const show = simplePost ? ZvModalService.showEditSimplePost : ZvModalService.showEditChannelArticle
    const dialog = show({ channelWrapper, articleWrapper, renewed })
    const result = await openDialog(dialog)
    // Only a deletion closes this dialog too; after any other result the reader returns to the
    // post.
    if (result?.type === 'article_deleted') closeModal()
  }

  const showChannel = () =>
    showForPublicArea
      ? NavigationService.toPublicState('public.main.overview', { channelId })
      : NavigationService.navigateToChannel(channelId)

  const showArticleActionSheet = (event: Event) =>
    showActions(
      undefined,
      articleActions({ channelWrapper, articleWrapper, mayEdit: mayEdit.value }, event, () => closeModal()),
      event,
    )

  return {
    articleWrapper,
    channelWrapper,
    shownChannel,
    isLive,
    hasEditor,
    marks,
    cancel,
    editArticle,
    // The way to the channel is handed over as a function and not called here, so `leaveFor`
    // decides when it is taken.
    navigateToChannel: () => ModalPresenterService.leaveFor(showChannel),
    showArticleActionSheet,
    // Without a channel, as for visitors, nothing is sent.
    subscribeOrUnsubscribe: () =>
      channelWrapper && ArticleService.subscribeOrUnsubscribeArticle(channelWrapper, articleWrapper),
  }
}
