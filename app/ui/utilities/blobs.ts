import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { watchSession } from '@/shell/session/sameSession'

/** After so many milliseconds the browser has taken over what it saves. */
const FORGET_AFTER = 60_000

export const toDataUrl = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error!)
    reader.readAsDataURL(blob)
  })

export function saveInBrowser(blob: Blob, filename: string) {
  const address = URL.createObjectURL(blob)
  setTimeout(() => URL.revokeObjectURL(address), FORGET_AFTER)
  Object.assign(document.createElement('a'), { href: address, download: filename }).click()
}

/** iPhones show PDFs, whatever their browser says of a viewer. */
const showsPdfs = () => Boolean(Config.OS.isBrowserIOS) || navigator.pdfViewerEnabled !== false

/**
 * A window for a PDF that is still on its way: browsers only open one right after the click. Those of many Android phones
 * can't show a PDF. They would leave the window empty and save the file under a random name: nothing then, so that it is
 * saved by its own.
 */
export const openWindowForPdf = () => (showsPdfs() ? window.open('', '_blank') : null)

/** Its buttons and a reload load the file anew, however long somebody has read: the address lasts as long as the window. */
export function showInWindow(shown: Window, blob: Blob) {
  const address = URL.createObjectURL(blob)
  shown.location.replace(address)
  const isOver = watchSession()
  const stop = appEvents.on('user:signout', () => isOver() && shown.close()) // others may share the PC
  const watch = setInterval(() => {
    if (!shown.closed) return
    clearInterval(watch)
    stop()
    URL.revokeObjectURL(address)
  }, FORGET_AFTER)
}
