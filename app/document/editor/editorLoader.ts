import { BASE_CONFIG } from '@/shell/config'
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
    // Who has to sign in first sees no text with pictures.
    const showsTexts = () => UserService.signedIn() || BASE_CONFIG.switches.enablePublicArea
    ZvUpdateService.afterStartup('rich-text-editor', () => showsTexts() && load())
    ZvUpdateService.onSignInAndSignOut('rich-text-editor', load)
  },
}
