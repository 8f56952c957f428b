import { createQueue } from '@/shell/createQueue'
import { drawnPicture } from '@/ui/utilities/drawnPicture'
import { isMoving, withoutMetadata } from './metadata/withoutMetadata'

export interface PictureSize {
  width: number
  height: number
}

/** Width and height that no uploaded picture exceeds. */
const LARGEST: PictureSize = { width: 1536, height: 1536 }
/** In pixels: browsers give up on much higher pictures. */
const HIGHEST = 20_000
/** In a text: what is long there is read from top to bottom. */
const LARGEST_IN_TEXT: PictureSize = { ...LARGEST, height: HIGHEST }

/**
 * The picture scaled down, upright and without what the camera has noted, such as the place. One that moves keeps its size.
 * Fails when it can't be read.
 */
export async function preparePicture(file: File, size = LARGEST): Promise<File> {
  if (!(await isMoving(file))) return draw(file, size)
  return new File([await withoutMetadata(file)], file.name, { type: file.type })
}

/** Several are put into a text at once, and a large photo takes 50 MB and more while it is scaled. */
const inTurn = createQueue()

/**
 * A picture for a text, as light as it gets: screenshots mostly grow when they are scaled. What browsers can't draw or write
 * goes as it is.
 */
export async function prepareForText(file: File): Promise<File> {
  const scaled = await inTurn(() => preparePicture(file, LARGEST_IN_TEXT)).catch(() => file)
  return scaled.type === file.type && scaled.size < file.size ? scaled : file
}

async function draw(file: File, { width, height }: PictureSize) {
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
