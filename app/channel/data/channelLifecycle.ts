import { toRaw, watch } from 'vue'
import { appEvents, type AppEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { ChannelWrapper } from '../ChannelWrapper'
import * as articleBadges from './articleBadges'
import * as articlePages from './articlePages'
import { articleStore } from './articleStore'
import * as articleStream from './articleStream'
import { activeChannelId, channelCache, createLists } from './channelCache'
import { newestPosts } from './newestPosts'
import { storedPosts } from './storedPosts'

const FIRST_LINES = 5000

function reset() {
  activeChannelId.value = undefined
  articleStore.reset()
  articleStream.clear()
  newestPosts.reset()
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

/** Brings back the channels of the last run, with their posts; tells whether there were any. */
export function restore() {
  const isRestored = channelCache.restore()
  channelCache.list().forEach(restorePosts)
  return isRestored
}

export async function refreshChannels() {
  await channelCache.reload()
  await newestPosts.refresh()
}

export function clearCache() {
  reset()
  return channelCache.clearCache()
}

/** Loads what is new in a channel. */
async function loadNews(channelId: Id) {
  const wrapper = channelCache.find(channelId)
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
  const wrapper = channelCache.find(firstLevelKey)
  if (fileAlreadyDeleted && wrapper && secondLevelKey)
    void articlePages.loadArticle(wrapper, secondLevelKey).catch(() => undefined) // logged there
}

/** The lines under the channels follow these, and so does what is new. */
function channelsLoaded(state: string) {
  if (state !== 'channels_loaded' || !UserService.signedIn()) return
  if (!newestPosts.areComplete()) void newestPosts.refresh()
  appEvents.send('refresh-badges')
}

/** Loads again what has failed, so that nobody who had no line for a moment needs to ask for it by hand. */
function loadAgainIfFailed() {
  if (channelCache.loadingState().endsWith('_error')) void channelCache.reload()
  else if (!newestPosts.areComplete()) void newestPosts.refresh()
}

function listen() {
  ZvUpdateService.onSignInAndSignOut('posts', undefined, reset)
  ZvUpdateService.onResumeOrOnline('channels', loadAgainIfFailed)
  ZvUpdateService.onChangedLanguage('posts', () => channelCache.list().length && newestPosts.refresh())
  ZvUpdateService.onNewChannel('channels', channelCache.reload)
  storedPosts.start()
  watch(channelCache.loadingState, channelsLoaded)
  // At once, too: the organisation's colours can have changed since the last run, and have been told of before.
  TenantConfigurationService.getAndNotifyTenantProperties('channels', channelCache.derive, true)
  appEvents.on('menu:refresh', () => void newestPosts.refresh())
  appEvents.on('update:document-updated', loadChangedPost)
  appEvents.on('channel:clearcache', ({ channelId }) => {
    articleStore.removeAllOf(channelId)
    articleStream.forget((article) => article.channelId === channelId)
  })
  appEvents.on('badges:channels', ({ topId, isReset }) => {
    void newestPosts.refresh()
    if (!isReset) void loadNews(topId)
  })
}

export function start() {
  restore()
  channelCache.start()
  // The screen can have been there before.
  const { name, params } = router.currentRoute.value
  if (name === 'home.main.content') activeChannelId.value = String(params.channelId)
  listen()
  const task = 'channels_refresh_latest_articles_and_comments'
  ZvUpdateService.onStartup('posts', () =>
    ZvUpdateService.callWithDelayAndLowPrio(task, FIRST_LINES, async () => {
      if (!newestPosts.areComplete()) await newestPosts.refresh()
    }),
  )
}
