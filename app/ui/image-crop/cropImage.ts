import { toDataUrl } from '../utilities/blobs'
import type { CropArea } from './cropArea'

/** Cuts the area out in the picture's own resolution. A format that the browser can't write becomes PNG. */
export async function cropImage(image: HTMLImageElement, area: CropArea, format: string) {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(area.width))
  canvas.height = Math.max(1, Math.round(area.height))
  const context = canvas.getContext('2d')!
  if (format === 'image/jpeg') {
    // Transparent parts would turn black.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, -Math.round(area.x), -Math.round(area.y))
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, format, 0.92))
  if (!blob) throw new Error(`No picture of ${canvas.width} × ${canvas.height} pixels could be made`)
  return toDataUrl(blob)
}
