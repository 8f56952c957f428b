/*
 * Draws the picture shifted, so that the area's corner meets the canvas's, and gives what the
 * canvas holds as a data URL.
 */
import { toDataUrl } from '../utilities/blobs'
import { drawnPicture } from '../utilities/drawnPicture'
import type { CropArea } from './cropArea'

/** Cuts the area out in the picture's own resolution. */
export async function cropImage(image: HTMLImageElement, area: CropArea, format: string) {
  const canvas = document.createElement('canvas')
  // An area that rounds to 0 still yields one pixel, since an empty canvas gives no picture.
  canvas.width = Math.max(1, Math.round(area.width))
  canvas.height = Math.max(1, Math.round(area.height))
  const context = canvas.getContext('2d')!
  if (format === 'image/jpeg') {
    // Transparent parts would turn black.
    context.fillStyle = '#fff'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  context.drawImage(image, -Math.round(area.x), -Math.round(area.y))
  return toDataUrl(await drawnPicture(canvas, format, 0.92))
}
