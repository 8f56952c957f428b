/*
 * Shows what can be done with a document of an event, and keeps an editor's documents while some
 * are added or removed. The edited event is shared with the caller, so the gallery ids written
 * into it here are what its next save sends. An added document takes two steps: its record is
 * listed when the upload starts, and its id joins the event once it has been stored. Adding runs
 * through the busy state, by which the editor can tell that an upload is under way.
 */
import { reactive } from 'vue'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { DocumentActionSheetDownloadAndMoreService } from '@/document/list/DocumentActionSheetDownloadAndMoreService'
import { fileOf, isUnprepared } from '@/document/upload/DocumentForUploadResult'
import type { DocumentUpload } from '@/document/upload/documentUpload'
import { UploadDocumentService } from '@/document/upload/UploadDocumentService'
import { pickFiles } from '@/document/upload/pickFiles'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { Config } from '@/shell/config'
import { useBusy } from '@/ui/blocks/useBusy'
import type { EditedEvent } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'

/** What people can do with a document of an event. Only editors give `onDelete`. */
export function showEventDocumentActions(
  { group, isCurrentUserGroupOwner }: GroupWrapper,
  document: DocumentMetadata,
  clickEvent?: Event,
  onDelete?: (document: DocumentMetadata) => void,
) {
  const rights = {
    isOwner: isCurrentUserGroupOwner,
    isDeletable: Boolean(onDelete),
    memberUserIds: GroupCacheService.getAllMemberUserIdsFlatted(group),
    memberUserGroupIds: GroupCacheService.getAllMemberUserGroupIdsFlatted(group),
    onDelete,
  }
  DocumentActionSheetDownloadAndMoreService.showDocumentActionSheet(document, rights, clickEvent)
}

/** The documents of an event that is edited. They are uploaded at once, and belong to the event with its next save. */
export function useEventFiles(groupWrapper: GroupWrapper, event: EditedEvent) {
  const groupId = groupWrapper.group.id
  const files = reactive<{ event: EditedEvent; eventDocuments?: DocumentMetadata[] }>({ event, eventDocuments: [] })
  const { isLoading, busy } = useBusy()
  // Setup doesn't wait for this, so the list starts empty.
  void EventCacheService.refreshDocumentInfos(files)

  async function choose() {
    // Both ways give an array of started uploads, empty when nothing was chosen. Outside the
    // browser it holds at most one.
    if (!Config.IsBuildTargetBrowser) {
      const started = await UploadDocumentService.addGroupEventDocument(groupId)
      return started ? [started] : []
    }
    const choice = { multipleUpload: true, cropImages: true }
    const picked = await pickFiles(choice, 'ZvEditEventService: Error opening the upload')
    const send = UploadDocumentService.addGroupEventDocumentOnBrowser
    // The uploads start side by side, as none is awaited here; follow waits for each.
    return picked?.map((file) => send(groupId, fileOf(file), isUnprepared(file))) ?? []
  }

  async function follow({ record, done }: DocumentUpload) {
    files.eventDocuments = [...(files.eventDocuments ?? []), record]
    // A failure becomes undefined, so one refused file doesn't reject the Promise.all in upload
    // while others are still on their way.
    const stored = await done.catch(() => undefined) // the user has been told
    // The ids are read after the wait, not before: of two uploads that end one after the other,
    // the second would otherwise overwrite the id of the first.
    if (stored) event.documentGalleryIds = [...(event.documentGalleryIds ?? []), stored.galleryId]
  }

  const upload = async () => Promise.all((await choose()).map(follow))

  function remove({ galleryId }: DocumentMetadata) {
    // Both places have to change: an id left in the event would be sent with the next save, though
    // the list no longer shows the document.
    files.eventDocuments = files.eventDocuments?.filter((document) => document.galleryId !== galleryId)
    event.documentGalleryIds = event.documentGalleryIds?.filter((id) => id !== galleryId)
  }

  return reactive({
    list: files,
    isUploading: isLoading,
    add: () => busy(upload),
    // The click is renamed because event is the edited event in this function. Passing remove is
    // what makes the document deletable in the sheet.
    showActions: ({ documentMetaData, event: click }: { documentMetaData: DocumentMetadata; event?: Event }) =>
      showEventDocumentActions(groupWrapper, documentMetaData, click, remove),
    reload: () => EventCacheService.refreshDocumentInfos(files),
  })
}
