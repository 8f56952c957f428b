import { computed, watch } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { succeeds } from '@/shell/succeeds'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { listState } from '@/ui/blocks/listState'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvOpenUrlService } from '@/ui/open-url/ZvOpenUrlService'
import { LinkCacheService } from '../data/LinkCacheService'
import { displayOf } from './display'

/** The link on screen. One that is gone, or that leads to nothing in the web, leads home. */
export function useExternalContentController(linkId: Id, isPublicArea: boolean) {
  const linkWrapper = computed(() => LinkCacheService.find(linkId))
  const display = computed(() => displayOf(linkWrapper.value?.linkDisplayUrl ?? ''))
  const state = computed(() => listState(LinkCacheService.loadingState()))

  function goHome() {
    if (isPublicArea) void NavigationService.toPublicState('public.main.start')
    else NavigationService.leaveLostPlace(linkId)
  }
  function refuse(text: string) {
    if (!isShown()) return
    NotificationFactory.info(text)
    goHome()
  }
  const tellGone = () => refuse(t('mynotifications.popup.title.does_not_exist_anymore'))

  /** Opens the network's own app or page over ours, which goes back to where the user was. */
  function handOver(url: string) {
    void ZvOpenUrlService.openUrlInAppBrowser(url)
    if (isPublicArea || !NavigationService.goBackInHistory()) goHome()
  }

  async function load() {
    const isLoaded = await succeeds(LinkCacheService.refresh()) // the screen shows the state
    if (!linkWrapper.value && isLoaded) tellGone()
  }

  function show() {
    if (!isShown() || !linkWrapper.value) return
    if (!display.value) return refuse(t('appconfig.notification.body.url_not_found'))
    NavigationService.navigateToExternalContentInternal(linkId, isPublicArea)
    if (display.value.kind === 'facebook' && Config.OS.isIOS) handOver(display.value.url)
  }
  function enter() {
    if (!isShown()) return
    NavigationService.closeTheWronglyOpenedArticleDialog(true)
    if (linkWrapper.value) show()
    else void load()
  }
  const isShown = useViewEvents({
    entered: () => ZvUpdateService.afterStartup('link', enter, true),
    left() {
      if (LinkCacheService.getActiveLinkId() === linkId) LinkCacheService.setActiveLinkId()
    },
  })
  watch(linkWrapper, (wrapper, before) => {
    if (wrapper && !before) show()
    // The links are also gone when the user signs out: nobody is told then.
    else if (!wrapper && !state.value.loading) tellGone()
  })

  return { linkWrapper, display, state, load }
}
