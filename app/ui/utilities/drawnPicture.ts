import type { TextKey } from '@/shell/languages/texts'

/** A picture that can't be drawn for a reason that people can do something about. */
export class UnfitPicture extends Error {
  constructor(
    message: string,
    /** The keys of what they are told. */
    readonly texts: [body: TextKey, title: TextKey],
  ) {
    super(message)
  }
}

const HIDDEN: UnfitPicture['texts'] = [
  'common.imageupload.notification.body.error.hidden_by_browser',
  'common.imageupload.notification.title.error.hidden_by_browser',
]

const COLOUR = [224, 32, 16, 255]
const SIZE = 4

/** False where the protection against fingerprinting, as Firefox offers it, gives pages noise for what they have drawn. */
export function canReadDrawings() {
  const context = document.createElement('canvas').getContext('2d')!
  context.fillStyle = `rgb(${COLOUR.slice(0, 3).join()})`
  context.fillRect(0, 0, SIZE, SIZE)
  const { data } = context.getImageData(0, 0, SIZE, SIZE)
  // Milder protections change values a little, which nobody sees.
  return data.every((value, at) => Math.abs(value - COLOUR[at % 4]!) < 8)
}

/** What is drawn, as a file. A format that the browser can't write becomes PNG. */
export async function drawnPicture(canvas: HTMLCanvasElement, format: string, quality: number) {
  if (!canReadDrawings()) throw new UnfitPicture('The browser hides what is drawn', HIDDEN)
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, format, quality))
  if (!blob) throw new Error(`No picture of ${canvas.width} × ${canvas.height} pixels could be made`)
  return blob
}
