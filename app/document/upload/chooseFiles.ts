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
 * Opens the browser's own chooser, which on phones also offers the camera. Gives nothing when the user leaves it. Only a picture
 * of somebody or something, or one that is cropped, comes prepared.
 */
export async function chooseFiles(
  kind: keyof typeof inputs,
  options: PickOptions = {},
): Promise<DocumentForUploadResult[] | undefined> {
  const files = await openChooser(kind)
  // Some choosers also offer what isn't accepted.
  const onlyImages = kind.startsWith('image')
  if (!files.length) return undefined
  const isCropped = options.cropImages && files.length === 1
  if (kind !== 'image' && !isCropped) return asChosen(files, onlyImages)
  const prepare = () => BrowserUploadService.browserUpload(files, { ...options, onlyImages })
  // A spinner would lie over the picture that is cropped.
  return isCropped ? prepare() : withSpinner(prepare, undefined, true)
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
