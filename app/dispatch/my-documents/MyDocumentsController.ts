import { ref, shallowRef, watch } from 'vue'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Id } from '@/shell/records'
import { useRefreshWhileShown, useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { rowsOf, type DocumentRow } from './documentRows'

/** Events after which documents can be gone with what they belonged to. */
const CHANGES = [
  'update:document-changed',
  'update:comment-changed',
  'update:article-changed',
  'update:article-deleted',
  'form:deleted',
] as const
/** In milliseconds: who comes back sooner sees what is there. */
const FRESH = 30_000

/** Every document that the user may see, wherever it lies. Looking at them counts as having noticed the new ones. */
export function useMyDocumentsController() {
  const rows = shallowRef<DocumentRow[]>([])
  /** The entries of the personal documents that have come since the user last looked. */
  const newIds = shallowRef(new Set<Id>())
  const loadingState = ref<`my_documents_view_${'loading' | 'loaded' | 'loading_error'}`>('my_documents_view_loading')
  let loadedAt = -Infinity
  let newest = 0

  const notice = () => {
    if (isShown()) BadgeCacheService.resetOtherBadges('dispatch')
  }

  async function load(isForced = false) {
    const hasNews = BadgeCacheService.getDispatchMappingBadges().length > 0 // perhaps with more that only the server knows
    if (!isForced && !hasNews && Date.now() - loadedAt < FRESH) return
    loadedAt = Date.now()
    const mine = ++newest
    loadingState.value = 'my_documents_view_loading'
    // What has come just now is only known to the server, and counts as noticed once the page has been shown.
    appEvents.send('refresh-badges')
    const badges = BadgeCacheService.getLoadingBadgePromise().catch(() => undefined)
    try {
      const documents = await ZvDocumentCacheService.loadAllUserDocuments()
      if (mine !== newest) return
      rows.value = rowsOf(documents)
      await badges
      if (mine !== newest) return
      newIds.value = new Set(BadgeCacheService.getDispatchMappingBadges())
      loadingState.value = 'my_documents_view_loaded'
      notice()
    } catch {
      if (mine === newest) loadingState.value = 'my_documents_view_loading_error' // the cache has reported it
    }
  }
  const refresh = () => load(true)

  /** Takes over changes while somebody is looking at the list: its marks stay. */
  async function follow() {
    if (loadingState.value !== 'my_documents_view_loaded') return
    const documents = await ZvDocumentCacheService.loadAllUserDocuments().catch(() => undefined) // reported there
    if (documents && loadingState.value === 'my_documents_view_loaded') rows.value = rowsOf(documents)
  }

  /** As the key of the page it lets that begin anew: the filter of an earlier visit would hide what has come. */
  const newsNumber = ref(0)
  const isShown = useViewEvents({
    entered: () => ZvUpdateService.afterStartup('my-documents-controller', () => load(), true),
    returned: () => BadgeCacheService.getDispatchMappingBadges().length && newsNumber.value++,
  })
  watch(ZvLanguageService.getLanguage, () => (rows.value = rowsOf(rows.value.map(({ document }) => document))))
  useRefreshWhileShown('my-documents', follow)
  // Documents may have been read on another device while the app was away.
  useResumeWhileShown('my-documents', () => load())
  appEvents.use('badges:new-document-dispatch-entries', () => void refresh())
  // The place where a document was posted opens over the list, and can be deleted there.
  for (const change of CHANGES) appEvents.use(change, () => void follow())
  appEvents.use('update:document-updated', ({ galleryId, currentUserRead, fileAlreadyDeleted }) => {
    if (fileAlreadyDeleted) rows.value = rows.value.filter(({ document }) => document.galleryId !== galleryId)
    const row = currentUserRead && rows.value.find(({ document }) => document.galleryId === galleryId)
    if (row) row.document.currentUserRead = true
  })

  return { rows, newIds, newsNumber, loadingState, refresh }
}
