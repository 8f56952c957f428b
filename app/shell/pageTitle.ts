import { shallowReactive } from 'vue'
import { BASE_CONFIG } from './config'

const state = shallowReactive({ tenantAppTitle: '', titleBadgeCount: 0 })

function show() {
  const title = state.tenantAppTitle || BASE_CONFIG.settings.appName
  document.title = state.titleBadgeCount > 0 ? `${title} (${state.titleBadgeCount})` : title
}

/** The browser tab's title: the organisation's name for the app and the number of new things. */
export const pageTitle = {
  get tenantAppTitle() {
    return state.tenantAppTitle
  },
  set tenantAppTitle(title: string) {
    state.tenantAppTitle = title
    show()
  },
  get titleBadgeCount() {
    return state.titleBadgeCount
  },
  set titleBadgeCount(count: number) {
    state.titleBadgeCount = count
    show()
  },
}
