import { drawnPicture } from '@/ui/utilities/drawnPicture'

export interface PictureSize {
  width: number
  height: number
}

/** Width and height that no uploaded picture exceeds. */
const LARGEST: PictureSize = { width: 1536, height: 1536 }
/** In pixels: browsers give up on much higher pictures. */
const HIGHEST = 20_000

/**
 * The picture scaled down, upright and without what the camera has noted, such as the place. Fails when it can't be
 * read.
 */
export async function preparePicture(file: File, { width, height } = LARGEST): Promise<File> {
  const bitmap = await createImageBitmap(file)
  try {
    if (bitmap.height > HIGHEST) throw new Error('The picture is too high')
    const scale = Math.min(1, width / bitmap.width, height / bitmap.height)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(bitmap.width * scale))
    canvas.height = Math.max(1, Math.round(bitmap.height * scale))
    const context = canvas.getContext('2d')!
    if (file.type === 'image/jpeg') {
      // Pictures from the web are often of another format than their names say; transparent parts would turn black.
      context.fillStyle = '#fff'
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    context.imageSmoothingQuality = 'high'
    context.drawImage(bitmap, 0, 0, canvas.width, canvas.height)
    const blob = await drawnPicture(canvas, file.type, 0.9)
    return new File([blob], file.name, { type: blob.type })
  } finally {
    bitmap.close()
  }
}
