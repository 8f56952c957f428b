import { toRaw } from 'vue'
import { appEvents, type AppEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvTaskPoolService } from '@/shell/update/ZvTaskPoolService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { ChannelWrapper } from '../ChannelWrapper'
import { articleBadges } from './articleBadges'
import { createLists } from './articleLists'
import { articlePages } from './articlePages'
import { articleStore } from './articleStore'
import { articleStream } from './articleStream'
import { deriveAll } from './channelDerivation'
import { channelLoading } from './channelLoading'
import { channelStore } from './channelStore'
import { newestPosts } from './newestPosts'
import { storedPosts } from './storedPosts'

const FIRST_REFRESH = 15_000
const FIRST_LINES = 5000

/** Forgets everything that belongs to the user. */
function reset() {
  channelStore.reset()
  articleStore.reset()
  articleStream.clear()
}

/** Gives the posts of the last run their places back. */
function restorePosts(wrapper: ChannelWrapper) {
  const { articleWrappers: published, articleWrappersDraft: drafts } = wrapper.articlesMetaData
  for (const list of [published, drafts]) list?.splice(0, list.length, ...list.map(articleStore.adopt))
  wrapper.articlesMetaData = createLists({
    ...toRaw(wrapper.articlesMetaData),
    // What was loading then isn't any more.
    loadingState: published && 'posts_loaded',
    loadingStateDraft: drafts && 'draft_posts_loaded',
  })
}

function firstLoad(restored: boolean) {
  if (!restored) return void channelLoading.reload()
  void ZvUpdateService.callWithDelayAndLowPrio('channels_load_channels', FIRST_REFRESH, channelLoading.reload)
  const name = 'channels_refresh_latest_articles_and_comments'
  void ZvUpdateService.callWithDelayAndLowPrio(name, FIRST_LINES, newestPosts.refresh)
}

async function refreshChannels() {
  await channelLoading.reload()
  await newestPosts.refresh()
}

async function clearCache() {
  reset()
  await refreshChannels()
}

function setActiveChannel(activeChannelId?: Id) {
  if (activeChannelId !== channelStore.metaData().activeChannelId) channelStore.setMetaData({ activeChannelId })
}

/** Loads what is new in a channel. */
async function loadNews(channelId: Id) {
  const wrapper = channelStore.find(channelId)
  if (!wrapper) return
  await articlePages.refreshChannelArticles(wrapper)
  articleBadges.refreshArticleBadges(wrapper)
  appEvents.send('channel:newarticles', { channelWrapper: wrapper })
}

/** A file that its reader finds gone was taken out of the post, and often another has taken its place. */
function loadChangedPost({
  fileAlreadyDeleted,
  firstLevelKey = '',
  secondLevelKey,
}: AppEvents['update:document-updated']) {
  const wrapper = channelStore.find(firstLevelKey)
  if (fileAlreadyDeleted && wrapper && secondLevelKey)
    void articlePages.loadArticle(wrapper, secondLevelKey).catch(() => undefined) // logged there
}

function changedLanguage() {
  if (!channelStore.list().length || !UserService.signedIn()) return
  deriveAll()
  void newestPosts.refresh()
}

/** Loads again what has failed, so that nobody who had no line for a moment needs to ask for it by hand. */
function loadAgainIfFailed() {
  const { channelsLoadingState, alreadyInitializedLatestArticlesOrComments } = channelStore.metaData()
  if (channelsLoadingState.endsWith('_error')) void channelLoading.reload()
  else if (!alreadyInitializedLatestArticlesOrComments) void newestPosts.refresh()
}

function listen() {
  ZvUpdateService.onSignInAndSignOut(
    'channels',
    () => void ZvTaskPoolService.runWithHighPrio('channels_load_channels_after_signin', channelLoading.reload),
    reset,
  )
  ZvUpdateService.onResumeOrOnline('channels', loadAgainIfFailed)
  ZvUpdateService.onChangedLanguage('channels', changedLanguage)
  ZvUpdateService.onNewChannel('channels', channelLoading.reload)
  storedPosts.start()
  // At once, too: the organisation's colours can have changed since the last run, and have been told of before.
  TenantConfigurationService.getAndNotifyTenantProperties('channels', deriveAll, true)
  for (const name of [
    'userprofile:changed-own-userprofile',
    'usertoken:channels-have-changed',
    'tenant-properties:updated',
  ] as const)
    appEvents.on(name, () => void channelLoading.reload())
  appEvents.on('menu:refresh', () => void refreshChannels())
  appEvents.on('update:document-updated', loadChangedPost)
  appEvents.on('badges:channels', ({ channelWrapper, type }) => {
    void newestPosts.refresh()
    if (type === 'set_channel_badges') void loadNews(channelWrapper.channel.id)
  })
}

/** Brings back the channels of the last run, so that the first screen has them; tells whether there were any. */
function restore() {
  if (!channelStore.restore()) return false
  channelStore.list().forEach(restorePosts)
  if (channelStore.hasOldLayout()) deriveAll()
  return true
}

function start() {
  const restored = restore()
  // The screen can have been there before.
  const { name, params } = router.currentRoute.value
  if (name === 'home.main.content') setActiveChannel(String(params.channelId))
  listen()
  ZvUpdateService.onStartup('channels', () => firstLoad(restored))
}

export const channelLifecycle = { start, restore, refreshChannels, clearCache, setActiveChannel }
