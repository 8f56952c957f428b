import { canReadDrawings } from '@/ui/utilities/drawnPicture'

/** A picture in a form that fits into a PDF file; nothing when it can't be read. */
export async function printableImage(dataUrl: string | undefined) {
  if (!dataUrl || /^data:image\/(png|jpeg);/.test(dataUrl)) return dataUrl
  if (!canReadDrawings()) return undefined
  const image = new Image()
  image.src = dataUrl
  try {
    await image.decode()
  } catch {
    return undefined
  }
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth || 512 // drawings can come without a size
  canvas.height = image.naturalHeight || 512
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}
