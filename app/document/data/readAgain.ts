import type { DocumentMetadata } from './DocumentMetadata'
import * as documentLoading from './documentLoading'
import * as documentLookup from './documentLookup'
import * as documentStore from './documentStore'

/** Loads the record of a document that was opened: the server knows better who has read it. */
export async function readAgain(document: DocumentMetadata) {
  if (document.type === '') return documentLoading.refreshAllDocuments(true).catch(() => undefined) // reported there
  const loaded = await documentLookup.loadNewest(document)
  if (!loaded) return // what is shown still holds
  Object.assign(document, loaded)
  documentStore.changed()
}
