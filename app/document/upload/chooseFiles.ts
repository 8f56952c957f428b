import { withSpinner } from '@/ui/modal/withSpinner'
import { ACCEPTED_IMAGES, asChosen, BrowserUploadService, type PickOptions } from './BrowserUploadService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'

const inputs = {
  documents: { accept: '', multiple: true },
  image: { accept: ACCEPTED_IMAGES, multiple: false },
  images: { accept: ACCEPTED_IMAGES, multiple: true },
  videos: { accept: 'video/*', multiple: false },
  document: { accept: '', multiple: false },
}

/**
 * Opens the browser's own chooser, which on phones also offers the camera. Gives nothing when the user leaves it. Whoever
 * prepares the pictures later gets them at once.
 */
export async function chooseFiles(
  kind: keyof typeof inputs,
  preparesLater = false,
  options: PickOptions = {},
): Promise<DocumentForUploadResult[] | undefined> {
  const files = await openChooser(kind)
  // Some choosers also offer what isn't accepted.
  const onlyImages = kind.startsWith('image')
  if (!files.length) return undefined
  if (preparesLater) return asChosen(files)
  const prepare = () => BrowserUploadService.browserUpload(files, { ...options, onlyImages })
  // Large photos take a phone seconds, in which their caption is written. A spinner would lie over the one that is cropped.
  return options.cropImages ? prepare() : withSpinner(prepare, undefined, true)
}

function openChooser(kind: keyof typeof inputs) {
  const id = `action-sheet-file-input-${kind}`
  document.getElementById(id)?.remove()
  const input = Object.assign(document.createElement('input'), { id, type: 'file', hidden: true, ...inputs[kind] })
  document.body.append(input)
  return new Promise<File[]>((resolve) => {
    const finish = () => {
      resolve([...(input.files ?? [])])
      input.remove()
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    input.click()
  })
}
