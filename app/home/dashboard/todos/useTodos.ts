import type { TextKey } from '@/shell/languages/texts'
import { mdiCalendarQuestionOutline, mdiFileAlertOutline } from '@quasar/extras/mdi-v7'
import { computed, onMounted, shallowRef } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { EventWrapper } from '@/event/data/Event'
import { EventCacheService } from '@/event/data/EventCacheService'
import type { FormType, FormWrapper } from '@/form/data/Form'
import { FormCacheService } from '@/form/data/FormCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { formIcons } from '@/notification/formIcons'
import { appEvents } from '@/shell/events'
import { singleFlight } from '@/shell/singleFlight'
import { useRefreshWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'

/** One kind of things that wait for the user. */
export type Todo = { titleKey: TextKey; icon: string } & (
  | { kind: 'documents'; items: DocumentMetadata[] }
  | { kind: 'forms'; items: FormWrapper[] }
  | { kind: 'events'; items: EventWrapper[] }
)

/** What waits for the user, the most important first. Each list is live. */
export function useTodos() {
  // Starts with what the cache has, so that there can be something to show before the first load
  // ends.
  const unread = shallowRef(ZvDocumentCacheService.getImportantUnreadDocuments())
  const documentLoads = singleFlight(async (isOver) => {
    const documents = await ZvDocumentCacheService.loadImportantUnreadDocuments().catch(() => undefined) // logged there
    // A failed load gives undefined and leaves the old list standing, whereas an empty array
    // counts as an answer and clears it.
    if (documents && !isOver()) unread.value = documents
  })
  // A load that already runs may miss the latest change, so this asks for the next one.
  const refreshDocuments = () => void documentLoads.joinNext()

  const assigned = (type: FormType) => FormCacheService.getFormAssignments().filter(({ form }) => form.type === type)
  // An event counts if a vote or a decision about taking part is open, and if its group is known
  // to the cache.
  const events = computed(() =>
    EventCacheService.getAllUpcomingAndCanceledEventWrappers().filter(
      (wrapper) =>
        (wrapper.needsUsersVote || wrapper.needsUsersParticipationDecision) &&
        GroupCacheService.getGroupWrapper(wrapper.event.groupId),
    ),
  )

  // Leaves the events alone; `refreshAll` adds them.
  function refresh() {
    refreshDocuments()
    void FormCacheService.refreshFormAssignments()
  }
  function refreshAll() {
    refresh()
    EventCacheService.refreshEvents().catch(() => undefined) // reported there
  }
  onMounted(refresh) // the page itself is there already
  useViewEvents({ entered: refresh })
  useRefreshWhileShown('dashboard', refreshAll) // the user can also have done them elsewhere
  ZvUpdateService.onResumeOrOnline('dashboard-todos', refresh, true)
  appEvents.use('badges:forms', () => void FormCacheService.refreshFormAssignmentsAnew())
  appEvents.use('badges:new-document-dispatch-entries', refreshDocuments)
  appEvents.use('documents:refreshed', refreshDocuments)
  appEvents.use('group:clearcache', refreshDocuments)
  appEvents.use('update:document-updated', ({ galleryId, currentUserRead }) => {
    // Changes to documents that aren't in the list, or that the user hasn't read, cause no load.
    if (!currentUserRead || !unread.value.some((document) => document.galleryId === galleryId)) return
    // The document disappears at once, without waiting for the load that follows.
    unread.value = unread.value.filter((document) => document.galleryId !== galleryId)
    refreshDocuments()
  })

  const forms = (type: FormType, titleKey: TextKey): Todo => ({
    kind: 'forms',
    titleKey,
    icon: formIcons[type],
    items: assigned(type),
  })
  // The order of this array is the order of importance on the page.
  const todos = computed(() => {
    const all: Todo[] = [
      {
        kind: 'documents',
        titleKey: 'dashboard.label.not_opened_important_documents',
        icon: mdiFileAlertOutline,
        items: unread.value,
      },
      forms('form', 'dashboard.label.forms_to_process'),
      forms('campaign', 'dashboard.label.campaigns_to_confirm'),
      forms('survey', 'dashboard.label.surveys_to_fill'),
      {
        kind: 'events',
        titleKey: 'dashboard.label.event_needs_user_actions',
        icon: mdiCalendarQuestionOutline,
        items: events.value,
      },
    ]
    // Kinds without items drop out: two documents and one survey give two entries, not five.
    return all.filter(({ items }) => items.length)
  })
  // Callers get the full refresh, events included.
  return { todos, refresh: refreshAll }
}
