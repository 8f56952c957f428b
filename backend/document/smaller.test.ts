// @vitest-environment node
import { Transformer } from '@napi-rs/image'
import { expect, test, vi } from 'vitest'
import type { Bytes } from '../frame/store/keptBytes'
import { imageFormatOf } from './imageFormat'
import { smallerOf } from './smaller'

const [WIDTH, HEIGHT] = [600, 300]
/**
 * Every fourth byte is the alpha value and stays 255, so the picture is opaque; the others are
 * scattered by the multiplication but come out the same in every run.
 */
const photo = Transformer.fromRgbaPixels(
  Uint8Array.from({ length: WIDTH * HEIGHT * 4 }, (_, at) => (at % 4 === 3 ? 255 : (at * 2654435761) >>> 24)),
  WIDTH,
  HEIGHT,
)
const jpeg = new Uint8Array(photo.jpegSync(90))
const png = new Uint8Array(photo.pngSync())

/** As phones store it: the pixels lie on their side, and a note says how to hold them. */
const turned = (() => {
  // The length in the segment counts its own two bytes as well: the note has 32 bytes, so 34 is
  // written, as `0022`. The segment has to follow the first two bytes of the file.
  const note = '45786966 0000 4d4d002a 00000008 0001 0112 0003 00000001 0006 0000 00000000'.replaceAll(' ', '')
  const segment = Buffer.from(`ffe1${(note.length / 2 + 2).toString(16).padStart(4, '0')}${note}`, 'hex')
  return new Uint8Array(Buffer.concat([jpeg.subarray(0, 2), segment, jpeg.subarray(2)]))
})()
/**
 * The mark goes in behind the signature and the header chunk, 8 + 25 bytes. It need not be a valid
 * chunk, since `isAnimated` only searches for the letters and `shrink` returns before it opens the
 * picture.
 */
const animated = new Uint8Array(
  Buffer.concat([png.subarray(0, 33), Buffer.from('00000000acTL00000000'), png.subarray(33)]),
)

// A row without a size expects undefined. Held upright, the photo of 600 by 300 is 300 wide, so
// asking for 300 leaves nothing to shrink.
test.each<[what: string, picture: Bytes, type: string, width: number, size?: [number, number]]>([
  ['a photo', jpeg, 'image/jpeg', 160, [160, 80]],
  ['the same, larger', jpeg, 'image/jpeg', 410, [410, 205]],
  ['a photo held upright', turned, 'image/jpeg', 150, [150, 300]],
  ['one no wider than is asked for', turned, 'image/jpeg', 300],
  ['a drawing', png, 'image/png', 160, [160, 80]],
  ['what moves', animated, 'image/png', 160],
  ['a document', new Uint8Array(100), 'application/pdf', 160],
])('%s comes as wide as it is asked for, or as it is', async (_what, picture, type, width, size) => {
  const smaller = await smallerOf(picture, type, width)
  expect(smaller && imageFormatOf(smaller)).toEqual(size && { mimeType: type, width: size[0], height: size[1] })
})

test('a broken picture holds up no other', async () => {
  // The broken picture is queued first and not awaited, so the good one has to get past its
  // failure in the same queue.
  const told = vi.spyOn(console, 'error').mockReturnValue()
  const broken = smallerOf(jpeg.slice(0, 400), 'image/jpeg', 100)
  expect(await smallerOf(jpeg, 'image/jpeg', 100)).toBeDefined()
  expect(await broken).toBeUndefined()
  expect(told).toHaveBeenCalledOnce()
})
