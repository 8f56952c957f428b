import { shallowReactive } from 'vue'
import { BASE_CONFIG } from './config'
import { isolated } from './languages/isolated'

const state = shallowReactive({ heading: '', tenantAppTitle: '', titleBadgeCount: 0 })

function show() {
  const app = state.tenantAppTitle || BASE_CONFIG.settings.appName
  const title = state.heading ? `${isolated(state.heading)} – ${app}` : app
  document.title = state.titleBadgeCount > 0 ? `(${state.titleBadgeCount}) ${title}` : title
}

/** The browser tab's title: the number of new things, since tabs cut off the end, what is on screen, and the app's name. */
export const pageTitle = {
  set heading(heading: string) {
    state.heading = heading
    show()
  },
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
