/*
 * Drives the documents tab: it remembers the group on show, marks what is new in it and gives the
 * view a list and a loading state computed from the document cache. Entering the tab or changing
 * the group while it is open marks the documents, announces them as seen and then loads. News for
 * the shown group are marked and announced as seen without a load from here. It has to be called
 * inside an active effect scope, whose end also stops the reaction to group changes.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { listState } from '@/ui/blocks/listState'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { appEvents } from '@/shell/events'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { GroupCacheService } from '../data/GroupCacheService'
import type { GroupWrapper } from '../GroupWrapper'
import { isGroupOnScreen } from '../useShownGroup'
import { createDocumentMarks } from './documentMarks'

const activeGroupWrapper = () => GroupCacheService.getGroupsMetaData().activeGroupWrapper

export function useDocumentsController() {
  const groupWrapper = shallowRef<GroupWrapper>()
  const searchInput = ref('')
  // A search belongs to one visit of one group: another group, or a switch of whether the group is
  // on screen, empties it.
  watch([() => groupWrapper.value?.group.id, isGroupOnScreen], () => (searchInput.value = ''))
  // The cache answers for the active group, whereas `groupWrapper` keeps the one read last;
  // readGroup brings them together again.
  const documents = computed(() => ZvDocumentCacheService.getDocumentsForActiveGroup() ?? [])
  const state = computed(() =>
    listState(
      ZvDocumentCacheService.getDocumentsMetaData().documentLoadingState,
      'documents.hint.documents_could_not_be_loaded',
      'documents.hint.documents_could_not_be_refreshed',
    ),
  )
  const marks = createDocumentMarks()
  let isViewActive = false
  /** What was new in that group was reset when the tab was entered; leaving it says nothing about the other one. */
  let hasGroupChanged = false
  let isOver = false

  const isShown = (groupId: string) => groupId === groupWrapper.value?.group.id

  // Both steps belong together, so that marks of the former group aren't carried over to the next
  // one.
  function readGroup() {
    groupWrapper.value = activeGroupWrapper()
    marks.reset()
  }

  // Reads the badges of the group, so it runs before resetBadges wherever both are called;
  // afterwards the news could be gone from them.
  const markDocuments = (isClearing: boolean) => marks.mark(documents.value, groupWrapper.value?.badges, isClearing)
  const resetBadges = () => appEvents.send('group:documents-seen', { groupWrapper: groupWrapper.value })

  // A failure shows in the loading state.
  const refreshDocuments = () => ZvDocumentCacheService.refreshDocumentsForActiveGroup().catch(() => undefined)

  /** At once: who looks at a group's documents, and at how many have opened them, shall not wait for the turn of their load. */
  const loadAtOnce = () =>
    void ZvDocumentCacheService.completeListOfActiveGroup()
      .then(() => ZvDocumentCacheService.refreshAllDocuments())
      .catch(() => undefined)

  function entered() {
    isViewActive = true
    const active = activeGroupWrapper()
    // The group can differ from the one shown last, and is then read anew. Without an active group
    // the last one stays.
    hasGroupChanged = Boolean(active && !isShown(active.group.id))
    if (hasGroupChanged) readGroup()
    markDocuments(true)
    resetBadges()
    loadAtOnce()
  }

  function left() {
    isViewActive = false
    if (!hasGroupChanged) resetBadges()
  }

  function groupChanged() {
    // A call that still arrives after the scope has ended must not touch the state or report
    // documents as seen.
    if (isOver) return
    hasGroupChanged = true
    readGroup()
    markDocuments(true)
    // While the tab is hidden, only the group and its marks follow. Nothing is reported as seen or
    // loaded until `entered` runs.
    if (!isViewActive) return
    resetBadges()
    loadAtOnce()
  }

  function announced({ groupId }: { groupId: string }) {
    // Behind another screen the tab goes on showing the group that was open last.
    if (!isShown(groupId) || activeGroupWrapper()?.group.id !== groupId) return
    markDocuments(false)
    resetBadges()
  }

  readGroup()
  useViewEvents({ entered, left })
  ZvUtilsService.pauseAllVideosOnLeave()
  ZvUpdateService.onChangeGroup('documents-controller', groupChanged, true)
  useResumeWhileShown('documents', resetBadges)
  appEvents.use('badges:documents:new', announced)
  appEvents.use('badges:documents:reminder', announced)
  appEvents.use('documents:refreshed', (groups) => {
    // A hidden tab can skip this, as entering marks the documents anyway. One refresh can cover
    // several groups, so the shown one is looked for among them.
    if (isViewActive && groups.some(({ groupId }) => isShown(groupId))) markDocuments(false)
  })
  onScopeDispose(() => (isOver = true))

  return {
    groupWrapper,
    searchInput,
    documents,
    state,
    refreshDocuments,
    showDocumentActionSheet({ documentMetaData, event }: { documentMetaData: DocumentMetadata; event?: Event }) {
      // Read at the moment of the tap, so the group shown then decides; without a group there are
      // no statistics.
      const allowStatistics = Boolean(groupWrapper.value?.isCurrentUserGroupOwner)
      DocumentActionSheetDownloadAndMoreService.showGenericDocumentActionSheet(
        documentMetaData,
        { allowStatistics },
        event,
      )
    },
  }
}
