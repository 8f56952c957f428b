import { canReadDrawings } from '@/ui/utilities/drawnPicture'

/** A picture in a form that fits into a PDF file, with a colour behind it if need be; nothing when it can't be read. */
export async function printableImage(dataUrl: string | undefined, ground?: string) {
  const fits = !dataUrl || /^data:image\/(png|jpeg);/.test(dataUrl)
  if (fits && !ground) return dataUrl
  if (!dataUrl || !canReadDrawings()) return fits ? dataUrl : undefined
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
  const context = canvas.getContext('2d')!
  if (ground) {
    context.fillStyle = ground
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}
