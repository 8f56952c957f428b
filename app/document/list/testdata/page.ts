/*
 * Builds a small app around the document list for tests in a real browser. Files enter through the
 * upload dialog or directly through `add`; both ways lead to the upload service, whose records go
 * into the reactive state that the list draws. The outcome of each upload is noted in the same
 * state as a line of text, which tests read. Languages, dialogs and the group's data have to be
 * set up before the app is mounted, and the tools are put on `window` last.
 */
import { createApp, h, reactive } from 'vue'
import { Dark, Quasar } from 'quasar'
import icons from 'quasar/icon-set/svg-mdi-v7.js'
import '../../../../styles/all.css'
import '../../../../styles/theme.css'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { dialogs } from '../../dialogs'
import { dialogs as widgets } from '@/ui/dialogs'
import { registerDialogs } from '@/ui/modal/ZvModalService'
import { detectPlatform } from '@/start/platformDetection'
import { followLanguage } from '@/ui/blocks/quasarLanguage'
import { DocumentDataService } from '../../data/DocumentDataService'
import type { DocumentMetadata } from '../../data/DocumentMetadata'
import { ZvDocumentCacheService } from '../../data/ZvDocumentCacheService'
import DialogHosts from '@/ui/modal/DialogHosts.vue'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { DetailsQuestion } from '../../upload/askDetails'
import { DocumentActionSheetUploadService } from '../../upload/DocumentActionSheetUploadService'
import type { DocumentForUploadResult } from '../../upload/DocumentForUploadResult'
import { UploadDocumentService } from '../../upload/UploadDocumentService'
import { DocumentActionSheetDownloadAndMoreService } from '../DocumentActionSheetDownloadAndMoreService'
import DocumentList from '../DocumentList.vue'
import type { DocumentListProps } from '../DocumentListController'
import { subjects } from '@/shell/subjects'

/** A list of documents, and ways to add some to a group's chat, as the chat offers them. */
const GROUP_ID = 'g1'

detectPlatform()
// Awaited at the top level, so nothing is mounted before the language service has started.
await ZvLanguageService.start()
ModalPresenterService.start()
registerDialogs({ ...widgets, ...dialogs })
// Just enough of a group for this page: any key finds the same one, owned by the current user and
// without members. The cast hides that the rest is absent.
subjects.group = {
  find: () => ({ displayName: 'Project Harbour', group: {}, isCurrentUserGroupOwner: true }),
  membersOf: () => ({ userIds: [], userGroupIds: [] }),
} as unknown as typeof subjects.group

interface PageState {
  documents: DocumentMetadata[]
  settings: DocumentListProps
  /** How each upload has ended, in this order. */
  ended: string[]
}
const state: PageState = reactive({ documents: [], settings: {}, ended: [] })

/**
 * Hands over all files without waiting for one to finish; taking turns is left to the upload
 * service.
 */
function add(files: File[], details?: DetailsQuestion) {
  for (const file of files) {
    const { record, done } = UploadDocumentService.addGroupMessageDocumentOnBrowser(GROUP_ID, file, details)
    state.documents.push(record)
    // Uses the name of the picked file, even if the user gives the document another title on the
    // way.
    const tell = (how: string) => void state.ended.push(`${file.name} ${how}`)
    // A falsy result means cancelled, a rejection means failed. Both handlers sit in one `then`,
    // so a failed upload doesn't surface as an unhandled error of the page.
    done.then(
      (stored) => tell(stored ? 'stored' : 'cancelled'),
      () => tell('failed'),
    )
  }
}

async function toFile({ file, fileInfo }: DocumentForUploadResult) {
  // A string is taken as an address to load the content from; the name then comes from the file's
  // details.
  if (typeof file !== 'string') return file!
  return new File([await (await fetch(file)).blob()], fileInfo.filename)
}

async function pick() {
  const picked = await ZvModalService.showBrowserUploadDialog({ multipleUpload: true })
  // A dialog closed without a choice leaves its own line in the state, so tests can wait for it.
  if (picked) add(await Promise.all(picked.map(toFile)))
  else state.ended.push('nothing picked')
}

/** All documents of the group. */
async function showStored() {
  const documents = await DocumentDataService.findGroupGalleryMetadata(GROUP_ID)
  // Replaces the list, including records that `add` has put there.
  state.documents = documents!.map((document) => ZvDocumentCacheService.enrichDocumentData(document, true))
}

const { showGenericDocumentActionSheet } = DocumentActionSheetDownloadAndMoreService
createApp(() => [
  h('main', { style: 'max-width: 640px; margin: 0 auto; padding: 16px' }, [
    h('button', { id: 'pick', onClick: pick }, 'Add files'),
    h(DocumentList, {
      style: 'margin-top: 16px',
      eventDocuments: state.documents,
      sortVideoAndImageAtTheTop: true,
      showAuthorInfo: true,
      onShowDocumentActionSheet: ({ documentMetaData, event }) =>
        showGenericDocumentActionSheet(documentMetaData, { withJump: true }, event),
      ...state.settings,
    }),
  ]),
  h(DialogHosts),
])
  .use(Quasar, { iconSet: icons })
  .use(router)
  .mount('#app')
followLanguage()

const tools = {
  state,
  add,
  showStored,
  Dark,
  AuthDataService,
  UserService,
  ZvLanguageService,
  ZvModalService,
  DocumentActionSheetUploadService,
}
// Tests wait for the button, which exists once the app is mounted. This runs in the same go, with
// no pause after the mounting.
Object.assign(window, { documentPage: tools })
declare global {
  interface Window {
    documentPage: typeof tools
  }
}
