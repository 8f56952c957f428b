import { appEvents, type AppEvents } from '@/shell/events'
import type { DocumentMetadata } from './DocumentMetadata'
import { getRefId } from './documentReference'
import * as documentStore from './documentStore'

const flags = {
  start: { downloadInProgress: true, downloadError: undefined },
  done: { downloadInProgress: false, currentUserRead: true },
  failed: { downloadInProgress: undefined, downloadError: true },
  gone: { fileAlreadyDeleted: true, downloadInProgress: undefined, downloadError: undefined },
}

/** Shows how the opening of a document goes, on the cached record and on the one that was clicked, and tells everybody else. */
export function setFlags(document: DocumentMetadata, state: keyof typeof flags) {
  const target = documentStore.find(document.groupId, document.galleryId) ?? document
  for (const record of [document, target]) Object.assign(record, flags[state])
  documentStore.changed()
  const { type, firstLevelKey, secondLevelKey, thirdLevelKey, galleryId, currentUserRead, fileAlreadyDeleted } = target
  const keys = { firstLevelKey, secondLevelKey, thirdLevelKey }
  // Forms have a reference of several ids, which nobody looks at.
  const refId = getRefId(target) as AppEvents['update:document-updated']['refId']
  const notice = { type, refId, ...keys, galleryId, currentUserRead, fileAlreadyDeleted }
  appEvents.send('update:document-updated', notice)
}
