// @vitest-environment node
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { CropArea } from './cropArea'
import type { cropImage } from './cropImage'
import { servePage } from '@/testing/servePage'

/**
 * The served script puts the module on the browser's window; here in Node it doesn't exist.
 */
declare const crop: { cropImage: typeof cropImage }

let site: Awaited<ReturnType<typeof servePage>>
let page: Page

beforeAll(async () => {
  site = await servePage(`import * as crop from '/app/ui/image-crop/cropImage'; window.crop = crop`)
  ;({ page } = await site.open())
  // The page's script may still be loading its imports, and `cropPhoto` needs `crop` at once.
  await page.waitForFunction('"crop" in window')
})
afterAll(() => site?.stop())

/**
 * Crops a photo that a phone has taken upright, 40 pixels wide and 60 high, and stored lying, with a mark that says so.
 * Its upper half is red, the lower one blue.
 */
const cropPhoto = (area: CropArea, format: string) =>
  page.evaluate(
    async ([area, format]) => {
      // Declared inside, as `evaluate` takes nothing along from around the function but its
      // arguments.
      const pixels = (source: CanvasImageSource, width: number, height: number) => {
        const canvas = new OffscreenCanvas(width, height)
        const context = canvas.getContext('2d')!
        context.drawImage(source, 0, 0)
        return { canvas, context }
      }
      // The blank source only serves to get an empty canvas, 60 wide and 40 high as the photo is
      // stored.
      const { canvas, context } = pixels(new OffscreenCanvas(1, 1), 60, 40)
      context.fillStyle = 'red'
      // The left half of the stored picture becomes the upper half once the photo is turned
      // upright.
      context.fillRect(0, 0, 30, 40)
      context.fillStyle = 'blue'
      context.fillRect(30, 0, 30, 40)
      const stored = new Uint8Array(
        await (await canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })).arrayBuffer(),
      )
      const turned = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1]
      const byQuarter = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0]
      // The mark goes in behind the first two bytes of the stored file; everything after them
      // follows unchanged.
      const photo = new Blob([stored.slice(0, 2), new Uint8Array([...turned, ...byQuarter]), stored.slice(2)])

      const image = new Image()
      image.src = URL.createObjectURL(photo)
      // Until it is decoded the image has no pixels that `cropImage` could draw.
      await image.decode()
      const result = new Image()
      result.src = await crop.cropImage(image, area, format)
      await result.decode()
      const { naturalWidth: width, naturalHeight: height } = result
      const shown = pixels(result, width, height).context
      // Looks at one pixel in the middle column. The callers stay two pixels away from the upper
      // and lower edge.
      const colorAt = (y: number) => {
        const [red, , blue] = shown.getImageData(width / 2, y, 1, 1).data
        // JPEG shifts colours a little, so a strong channel is enough and no exact value is
        // expected.
        return red! > 200 ? 'red' : blue! > 200 ? 'blue' : 'other'
      }
      // Cuts the type out of the data URL: what stands between 'data:', five characters long, and
      // the first semicolon.
      return {
        type: result.src.slice(5, result.src.indexOf(';')),
        width,
        height,
        top: colorAt(2),
        bottom: colorAt(height - 3),
      }
    },
    [area, format] as const,
  )

test('a photo comes out upright, in its own resolution and format', async () => {
  // The size is that of the upright picture; the stored one would be 60 by 40.
  const whole = { x: 0, y: 0, width: 40, height: 60 }
  expect(await cropPhoto(whole, 'image/jpeg')).toEqual({
    type: 'image/jpeg',
    width: 40,
    height: 60,
    top: 'red',
    bottom: 'blue',
  })
  // Rows 30 to 50 lie wholly in the blue half, and the broken 10.4 is rounded to 10.
  const lowerPart = { x: 10.4, y: 30, width: 20, height: 20 }
  expect(await cropPhoto(lowerPart, 'image/png')).toEqual({
    type: 'image/png',
    width: 20,
    height: 20,
    top: 'blue',
    bottom: 'blue',
  })
})
