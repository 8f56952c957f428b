import { createQueue } from '@/shell/createQueue'
import { drawnPicture, UnfitPicture } from '@/ui/utilities/drawnPicture'
import { isMoving, withoutMetadata } from './metadata/withoutMetadata'

export interface PictureSize {
  width: number
  height: number
  /** For logos, which are mostly wide: room around them makes them a square, or only a piece would fit into one. */
  isSquare?: boolean
}

const LARGEST: PictureSize = { width: 1536, height: 1536 }
/** In pixels: browsers give up on much higher pictures. */
const HIGHEST = 20_000

const TOO_LARGE: UnfitPicture['texts'] = [
  'common.notification.body.error.file_too_large',
  'common.notification.title.error.file_too_large',
]

type Scale = (picture: PictureSize) => number

/** Pictures fit into the size. Long screenshots could not be read then: they only have no more pixels than it. */
const within =
  (size: PictureSize): Scale =>
  ({ width, height }) =>
    !size.isSquare && Math.max(width, height) > 2 * Math.min(width, height)
      ? Math.sqrt((size.width * size.height) / (width * height))
      : Math.min(size.width / width, size.height / height)

/** What is long in a text is read from top to bottom, and what is wide is looked at piece by piece. */
const inText: Scale = (picture) => Math.max(LARGEST.width / picture.width, within(LARGEST)(picture))

/**
 * The picture scaled down, upright and without what the camera has noted, such as the place. One that moves keeps its size.
 * Fails when it can't be read.
 */
export const preparePicture = (file: File, size = LARGEST) => prepare(file, within(size), size.isSquare)

async function prepare(file: File, scaleOf: Scale, isSquare?: boolean): Promise<File> {
  if (!(await isMoving(file))) return draw(file, scaleOf, isSquare)
  return new File([await withoutMetadata(file)], file.name, { type: file.type })
}

/** Several are put into a text at once, and a large photo takes 50 MB and more while it is scaled. */
const inTurn = createQueue()

/**
 * A picture for a text, as light as it gets: screenshots mostly grow when they are scaled. What browsers can't draw or write
 * goes as it is.
 */
export async function prepareForText(file: File): Promise<File> {
  const scaled = await inTurn(() => prepare(file, inText)).catch(() => file)
  return scaled.type === file.type && scaled.size < file.size ? scaled : file
}

async function draw(file: File, scaleOf: Scale, isSquare?: boolean) {
  const bitmap = await createImageBitmap(file)
  try {
    if (bitmap.height > HIGHEST) throw new UnfitPicture('The picture is too high', TOO_LARGE)
    const scale = Math.min(1, scaleOf(bitmap))
    const width = Math.max(1, Math.round(bitmap.width * scale))
    const height = Math.max(1, Math.round(bitmap.height * scale))
    const canvas = document.createElement('canvas')
    canvas.width = isSquare ? Math.max(width, height) : width
    canvas.height = isSquare ? canvas.width : height
    const context = canvas.getContext('2d')!
    if (file.type === 'image/jpeg') {
      // Pictures from the web are often of another format than their names say; transparent parts would turn black.
      context.fillStyle = '#fff'
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    context.imageSmoothingQuality = 'high'
    context.drawImage(bitmap, (canvas.width - width) / 2, (canvas.height - height) / 2, width, height)
    const blob = await drawnPicture(canvas, file.type, 0.9)
    return new File([blob], file.name, { type: blob.type })
  } finally {
    bitmap.close()
  }
}
