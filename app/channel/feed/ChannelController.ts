import { computed, ref, watch } from 'vue'
import { isListCovered } from '@/navigation/coveredList'
import { NavigationService } from '@/navigation/NavigationService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { useRefreshWhileShown, useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import type { ChannelWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { isWriter } from '../data/channelRules'
import { isPostLinked, onLinkToPost, openPostOfAddress } from './postOfAddress'

const { getChannelWrapper, getOrLoadChannelWrapper, refreshChannelArticles } = ChannelCacheService

/** Resets the channel's badges: whoever looks at it has seen its news. */
function resetBadges(wrapper: ChannelWrapper) {
  void BadgeCacheService.resetBadgeChannelArticleNew(wrapper)
  void BadgeCacheService.resetBadgeChannelArticleCommentNew(wrapper)
  void BadgeCacheService.resetBadgeChannelArticleReactionNew(wrapper)
}

/** The screen of one channel; every channel has its own. */
export function useChannelController(channelId: Id) {
  const channelWrapper = computed(() => getChannelWrapper(channelId))
  /** Why there is no channel. */
  const missing = ref<'failed' | 'gone'>()
  const isLoadingMore = ref(false)
  const hasMoreFailed = ref(false)
  let isShown = false
  let isLoaded = false
  /** The posts have been on screen, and with them what is new. */
  let isRead = false
  /** Another number for a visit that begins at the top, where the news is, and not where the last one has ended. */
  const visit = ref(0)

  /** Set when the user has come, or something new: it counts as seen as soon as it is in the list, and in sight. */
  let isNoteDue = false
  /** Whether the list isn't being looked at: whoever follows a link to one post hasn't seen the others below it. */
  const isCovered = () => isPostLinked() || isListCovered() || ModalPresenterService.isModalDialogOpen()
  const loadingState = () => channelWrapper.value?.articlesMetaData.loadingState
  const isListBehind = () => {
    const { badges, articlesMetaData } = channelWrapper.value!
    const held = new Set(articlesMetaData.articleWrappers?.map(({ article }) => article.id))
    return /refreshing/.test(loadingState() ?? '') && badges?.articleNewList.some(({ id }) => !held.has(id))
  }

  /** Takes note of what is new: the marks stay on the cards while the numbers go. */
  function takeNote() {
    if (!isLoaded || !isShown || !channelWrapper.value) return
    isNoteDue = isCovered() || Boolean(isListBehind())
    if (isNoteDue) return
    isRead = true
    ChannelCacheService.refreshArticleBadges(channelWrapper.value)
    resetBadges(channelWrapper.value)
  }

  async function loadPosts(wrapper: ChannelWrapper) {
    await refreshChannelArticles(wrapper)
    if (!wrapper.articlesMetaData.articleWrappers) return
    isLoaded = true
    takeNote()
  }

  async function load() {
    missing.value = undefined
    const found = await getOrLoadChannelWrapper(channelId).catch(() => 'failed' as const)
    if (!found || found === 'failed') missing.value = found ?? 'gone'
    // After a failure nobody knows whether the user may see the channel.
    if (isShown && found !== 'failed') openPostOfAddress(channelId, Boolean(found))
  }

  async function doRefresh() {
    if (channelWrapper.value) await loadPosts(channelWrapper.value)
    else await load()
  }

  async function loadMore() {
    if (isLoadingMore.value || !channelWrapper.value) return
    isLoadingMore.value = true
    hasMoreFailed.value = await ChannelCacheService.loadMoreChannelArticles(channelWrapper.value).then(
      () => false,
      () => true,
    )
    isLoadingMore.value = false
  }

  /** Opens the channel. One that is held is shown at once. */
  async function enter() {
    if (!isShown) return
    NavigationService.navigateToChannelInternal(channelId)
    takeNote()
    // Nothing tells of a new name or place: whoever opens the channel, or has it open, asks for them.
    if (channelWrapper.value) void ChannelCacheService.reloadChannels()
    await load()
  }
  function entered() {
    isShown = true
    if (isLoaded && channelWrapper.value?.badges?.articleNewList.length) visit.value++
    ZvUpdateService.afterStartup('channel', enter, true)
  }
  function left() {
    isShown = false
    if (!isRead || !channelWrapper.value) return
    ChannelCacheService.refreshArticleBadges(channelWrapper.value) // other screens show these posts too
    if (!isNoteDue && !isListBehind()) resetBadges(channelWrapper.value)
    isRead = false
  }
  // After a new sign-in or an emptied cache the channel is another object, without posts. Drafts come and go with the
  // right to write.
  watch([channelWrapper, () => isWriter(channelWrapper.value)], ([wrapper]) => wrapper && void loadPosts(wrapper), {
    immediate: true,
  })
  watch([loadingState, isCovered], () => isNoteDue && takeNote())
  useViewEvents({ entered, left })
  useResumeWhileShown(`channel/${channelId}`, takeNote)
  useRefreshWhileShown(`channel/${channelId}`, () => {
    void ChannelCacheService.reloadChannels()
    return channelWrapper.value && refreshChannelArticles(channelWrapper.value)
  })
  onLinkToPost(channelId, () => openPostOfAddress(channelId, true))
  appEvents.use('channel:newarticles', ({ channelWrapper: { channel } }) => channel.id === channelId && takeNote())
  ZvUtilsService.pauseAllVideosOnLeave()

  return { channelWrapper, missing, visit, isLoadingMore, hasMoreFailed, doRefresh, loadMore }
}
