import { onScopeDispose } from 'vue'
import type { RouteLocationNamedRaw, RouteLocationRaw } from 'vue-router'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { usePageTitle } from '@/ui/blocks/usePageTitle'
import * as afterSignIn from './afterSignIn'

/** The dialog whose record the page's address names. */
let owner: object | undefined

const browserAddress = () => router.resolve(router.options.history.location)

/**
 * Changes what the browser shows and nothing else. The router doesn't hear of it: this ends no move that is under way, and
 * every link to a record, also to the one that was open last, is a new place to the router.
 */
function showInBrowser(place: RouteLocationRaw) {
  const { fullPath } = router.resolve(place)
  router.options.history.replace(fullPath)
  afterSignIn.wants(fullPath) // whose session ends here finds the record again
}

interface Named {
  key: 'articleId' | 'eventId'
  id: Id
  title(): string | undefined
  /** The screen that opens the record again; absent when it is the present one. */
  screen(): RouteLocationNamedRaw | undefined
}

/** While the calling dialog is open, the page's address can be copied as a link to its record, and bookmarks have its name. */
export function useDialogAddress({ key, id, title, screen }: Named) {
  usePageTitle(title)
  const mine = {}
  owner = mine
  function write() {
    if (owner !== mine) return
    const { path, query } = browserAddress()
    const place = screen() ?? { path, query }
    showInBrowser({ ...place, query: { tenantKey: query.tenantKey, ...place.query, [key]: id } })
  }

  const { [key]: linked, ...query } = router.currentRoute.value.query
  if (linked) void router.replace({ query })
  write()
  // After "back", which closes the dialog, the browser is still on its way to the entry that it has left.
  const stop = router.afterEach((_to, _from, failure) => void (failure || write()))
  onScopeDispose(() => {
    stop()
    if (owner !== mine) return // another record has been opened from here
    owner = undefined
    const { path, query: below } = router.currentRoute.value
    if (browserAddress().query[key] === id) showInBrowser({ path, query: { ...below, [key]: undefined } })
  })
}
