import { h, reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { popupTexts } from '@/shell/languages/popupTexts'
import { t, type TextKey } from '@/shell/languages/texts'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import * as lostCode from '@/ui/modal/lostCode'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { NOTHING_WRITTEN } from '@/ui/modal/tellIfImpossible'
import { UnfitPicture } from '@/ui/utilities/drawnPicture'

interface OpenFailure {
  filenames: string[]
  closed: Promise<void>
}
const open = new Map<string, OpenFailure>()

/** The app itself can't send the file, as a server that refuses it; the user knows why. */
export class UnfitFile extends Error {
  readonly status = 422
}

/** Says why a file wasn't uploaded. Files that fail for the same reason meanwhile join the popup that is open. */
export function showUploadFailure(title: string, body: string, filename?: string): Promise<void> {
  const key = `${title}\n${body}`
  const shown = open.get(key) ?? show(key, title, body)
  if (filename && !shown.filenames.includes(filename)) shown.filenames.push(filename)
  return shown.closed
}

function show(key: string, title: string, body: string) {
  const filenames = reactive<string[]>([])
  const names = () =>
    h(
      'ul',
      { class: 'zv-popup__names' },
      [...filenames].map((filename) => h('li', filename)),
    )
  const content = () => [h('div', body), filenames.length ? names() : undefined]
  const closed = NotificationFactory.error(content, title).finally(() => open.delete(key))
  const failure = { filenames, closed }
  open.set(key, failure)
  return failure
}

type TextOf = (part: 'title' | 'body') => TextKey
const unknown: TextOf = (part) => `common.imageupload.notification.${part}.error.unknown_error`
const offline: TextOf = (part) => `common.servererror.notification.${part}.offline`
const causes: Record<number, TextOf> = {
  400: (part) => `common.imageupload.notification.${part}.error.invalid_file`,
  // What the file was for has gone, or its user has been taken out of it.
  404: (part) => (part === 'title' ? 'common.popup.title.not_possible_anymore' : NOTHING_WRITTEN),
  409: (part) => `common.imageupload.notification.${part}.error.user_storage_exceeded`,
  413: (part) => `common.notification.${part}.error.file_too_large`,
}

export const { isPassing } = ServerErrorService

export const isKnownCause = (status: number) => status in causes

/** Says what the server's answer means, or why there was none. */
export function showFailedAnswer(status = NaN, filename?: string) {
  const isOffline = status <= 0 && !ZvUpdateService.isOnline()
  const textOf = causes[status] ?? (isOffline ? offline : unknown)
  return showUploadFailure(t(textOf('title')), t(textOf('body')), filename)
}
export const showUnknownFailure = (filename?: string) => showFailedAnswer(undefined, filename)

/** Refuses a file where only pictures are taken. */
export const tellNoPicture = ({ name }: File) =>
  void showUploadFailure(...popupTexts('common.imageupload.notification', 'error.invalid_image_format'), name)

/** Says which pictures a pasted text has lost: some programs name only where they lie on the writer's computer. */
export const tellMissingPicture = (name?: string) =>
  void showUploadFailure(...popupTexts('common.imageupload.notification', 'error.not_pasted'), name)

/** Says why a picture couldn't be prepared, unless missing code of the app is the reason. */
export function tellUnreadablePicture(file: File, error: unknown) {
  if (lostCode.offerReload()) return undefined
  if (!(error instanceof UnfitPicture)) return tellNoPicture(file)
  const [body, title] = error.texts
  void showUploadFailure(t(title), t(body), file.name)
}
