import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { openWindowForPdf, saveInBrowser, showInWindow } from '@/ui/utilities/blobs'
import { DocumentDataService } from './DocumentDataService'
import { setFlags } from './documentFlags'
import type { DocumentMetadata } from './DocumentMetadata'
import { readAgain } from './readAgain'

const PDF = 'application/pdf'

/** Shows a PDF file in a window of its own, where the browser can; all others are saved. */
export async function openFileInBrowser(document: DocumentMetadata, forPublicArea = false) {
  if (document.mimeType !== PDF) return saveFileInBrowser(document, forPublicArea)
  if (warnAboutAdBlockerIfActive()) return
  const shown = openWindowForPdf()
  if (!shown) return saveFileInBrowser(document, forPublicArea)
  // Phones show a page that doesn't name its width as small as a whole desktop.
  shown.document?.head?.insertAdjacentHTML('beforeend', '<meta name="viewport" content="width=device-width" />')
  const say = (how: 'start' | 'error') =>
    shown.document?.body?.replaceChildren(
      t(`documents.label.browser_downloading_document.${how}`, { filename: document.filename }),
    )
  say('start')
  const outcome = await load(document, forPublicArea, (blob) => showInWindow(shown, blob))
  if (outcome === 'failed') say('error')
  else if (outcome === 'left') shown.close()
}

export async function saveFileInBrowser(document: DocumentMetadata, forPublicArea = false) {
  await load(document, forPublicArea, (blob) => saveInBrowser(blob, document.filename ?? ''))
}

/** Fetches the whole file and shows on its record how it goes. Nothing of it reaches whoever comes after its user. */
async function load(document: DocumentMetadata, forPublicArea: boolean, take: (blob: Blob) => void) {
  const isOver = watchSession()
  const hasLeft = () => !forPublicArea && isOver()
  setFlags(document, 'start')
  try {
    const bytes = await DocumentDataService.getDocument(document, forPublicArea)
    if (hasLeft()) return 'left'
    take(new Blob([bytes], { type: document.mimeType }))
  } catch (error) {
    if (hasLeft()) return 'left'
    fail(document, error)
    return 'failed'
  }
  setFlags(document, 'done')
  await readAgain(document)
  return 'loaded'
}

function fail(document: DocumentMetadata, error: unknown) {
  if (ServerErrorService.notFound(error)) return setFlags(document, 'gone')
  zvRemoteLogger.error('DocumentCacheService: Browser - Error downloading file', error)
  setFlags(document, 'failed')
  void NotificationFactory.error(
    t('documents.notification.body.save_file_error'),
    t('documents.notification.title.save_file_error'),
  )
}

/** Advertising blockers keep PDF windows from opening; the page around the app may have found one. */
export function warnAboutAdBlockerIfActive() {
  if (!(window as { addBlockEnabled?: boolean }).addBlockEnabled) return false
  void ZvPopupService.confirm(
    t('documents.notification.title.adblocker_active'),
    t('documents.notification.body.adblocker_active'),
    t('appconfig.button.reload_app'),
    { cancelText: t('common.button.close') },
  ).then((reload) => reload && location.reload())
  return true
}
