import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

async function load() {
  const [{ RichTextEditorService }, { UploadDocumentService }] = await Promise.all([
    import('./RichTextEditorService'),
    import('../upload/UploadDocumentService'),
  ])
  RichTextEditorService.start(UploadDocumentService)
}

/** The editor and its pictures come when the app has started; nothing on the first screens needs them. */
export const editorLoader = {
  start() {
    // Visitors only read: what shows them texts brings the pictures.
    ZvUpdateService.afterStartup('rich-text-editor', () => UserService.signedIn() && load())
    ZvUpdateService.onSignInAndSignOut('rich-text-editor', load)
  },
}
