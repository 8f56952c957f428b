import { CompressionType, ResizeFilterType, Transformer } from '@napi-rs/image'
import { readBytes, KeptBytes, type Bytes } from '../frame/store/keptBytes'
import { svgOf } from './drawings'
import { smallerOf } from './smaller'

/** A picture of the demo, which is drawn in the width that is asked for. */
export interface Drawing {
  shows: 'portrait' | 'landscape' | 'harbour'
  /** What tells it from others of its kind. */
  seed: number
  hasLongHair?: boolean
  /** Height by width. */
  proportion?: number
}

/** What somebody has uploaded, or a drawing. */
export type Content = Bytes | KeptBytes | Drawing

const WIDTH = 1200
/** People and groups are never shown larger. */
export const PORTRAIT = 480

function draw(drawing: Drawing, width: number): Bytes {
  const most = drawing.shows === 'portrait' ? PORTRAIT : WIDTH
  const picture = Transformer.fromSvg(svgOf(drawing, WIDTH)).resize(
    Math.min(width, most),
    null,
    ResizeFilterType.Triangle,
  )
  return new Uint8Array(picture.pngSync({ compressionType: CompressionType.Best }))
}

/** Each size is drawn once, when it is first asked for. */
const drawn = new WeakMap<Drawing, Map<number, Bytes>>()

const isUpload = (content: Content): content is Bytes | KeptBytes =>
  content instanceof Uint8Array || content instanceof KeptBytes

export const sizeOf = (file: { content: Content }) =>
  isUpload(file.content) ? file.content.length : bytesOf(file).length

/** The bytes of a file or picture, an upload's as they came. */
export function bytesOf({ content }: { content: Content }, width = WIDTH): Bytes {
  if (isUpload(content)) return readBytes(content)
  const sizes = drawn.get(content) ?? new Map<number, Bytes>()
  drawn.set(content, sizes)
  if (!sizes.has(width)) sizes.set(width, draw(content, width))
  return sizes.get(width)!
}

/**
 * The same for an answer, or a part of it: an upload is in memory only as far as its reader has come. With a width, pictures
 * are no wider than that.
 */
export async function answerOf(file: { content: Content; mimeType: string }, width?: number) {
  const smaller = width && isUpload(file.content) && (await smallerOf(file.content, file.mimeType, width))
  const content = smaller || (file.content instanceof KeptBytes ? file.content : bytesOf(file, width))
  const partOf = (start = 0, end = content.length) =>
    content instanceof KeptBytes ? content.stream(start, end) : content.slice(start, end)
  return { size: content.length, partOf }
}
