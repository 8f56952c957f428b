import { http } from '../../shell/http/http'
import { ServerErrorService } from '../../shell/http/ServerErrorService'
import { t } from '../../shell/languages/texts'
import { zvRemoteLogger } from '../../shell/remoteLogger'
import { NotificationFactory } from '../modal/NotificationFactory'

/** Failures that have texts of their own, by the server's answer. */
const failures: Record<number, string> = {
  400: 'common.imageupload.notification.*.error.invalid_file',
  409: 'common.imageupload.notification.*.error.user_storage_exceeded',
  413: 'common.notification.*.error.file_too_large',
}
const UNKNOWN = 'common.imageupload.notification.*.error.unknown_error'

/** Sends a picture, given by its address or as a data URL, and tells the user how it went. */
async function uploadImage(url: string, image: string, filename?: string) {
  NotificationFactory.showWithSpinner(t('common.notification.save_progress'))
  try {
    const content = image.startsWith('data:') ? fromDataUrl(image) : await fetchImage(image)
    const form = new FormData()
    form.append('file', content, encodeURIComponent(filename ?? `Image.${content.type.replace(/.*\//, '')}`))
    await http.post(url, form)
    NotificationFactory.success(t('common.notification.save_success'))
  } catch (error) {
    const status = ServerErrorService.getStatusCode(error) ?? 0
    const texts = failures[status] ?? UNKNOWN
    if (texts === UNKNOWN) zvRemoteLogger.error(`UploadService: Error uploading browser file, status ${status}`)
    void NotificationFactory.error(t(texts.replace('*', 'body')), t(texts.replace('*', 'title')))
    throw error
  }
}

const fetchImage = async (url: string) => (await http.get<Blob>(url, { responseType: 'blob' })).data

/** The page's security policy doesn't let requests read data URLs. */
function fromDataUrl(url: string) {
  const [, type, content = ''] = /^data:([^;,]*).*?,(.*)$/s.exec(url)!
  return new Blob([Uint8Array.from(atob(content), (sign) => sign.charCodeAt(0))], { type })
}

export const UploadService = { uploadImage }
