// @vitest-environment node
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servePage } from '@/testing/servePage'
import type { BrowserUploadService } from './BrowserUploadService'
import type { prepareForText } from './preparePicture'

/**
 * Exists only in the browser page, where the script given to `servePage` sets it: use it only
 * inside `page.evaluate`. The imports above are types, so Node loads none of this code.
 */
declare const pictures: {
  prepareForText: typeof prepareForText
  BrowserUploadService: typeof BrowserUploadService
  /** What people are told, as they are asked to close it. */
  popups: { title(): [unknown, { props: { text: string } }] }[]
}

let site: Awaited<ReturnType<typeof servePage>>
beforeAll(async () => {
  site = await servePage(`
    import { BrowserUploadService } from '/app/document/upload/BrowserUploadService'
    import { prepareForText } from '/app/document/upload/preparePicture'
    import { popups } from '/app/ui/modal/popups'
    window.pictures = { prepareForText, BrowserUploadService, popups }`)
})
afterAll(() => site?.stop())

test('in a text photos are as large as needed, what is long can be read, and screenshots stay sharp', async () => {
  const { page } = await site.open()
  await page.waitForFunction('"pictures" in window')
  const screenshot = readFileSync('docs/start.png').toString('base64')
  // The callback runs in the page and can't reach variables of the test, so the screenshot is
  // handed over as base64 text.
  const sizes = await page.evaluate(async (content) => {
    const drawn = async (width: number, height: number) => {
      const canvas = new OffscreenCanvas(width, height)
      canvas.getContext('2d')!.fillRect(0, 0, width / 2, height / 2)
      return canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })
    }
    // The last value tells whether the size in bytes is unchanged, as it is when `prepareForText`
    // gives back the file it got.
    const sizeOf = async (picture: Blob, type = 'image/jpeg') => {
      const prepared = await pictures.prepareForText(new File([picture], 'picture', { type }))
      const { width, height } = await createImageBitmap(prepared)
      return [width, height, prepared.size === picture.size]
    }
    const png = new Blob([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))])
    return {
      photo: await sizeOf(await drawn(8000, 6000)),
      poster: await sizeOf(await drawn(1000, 5000)),
      panorama: await sizeOf(await drawn(8000, 2000)),
      screenshot: await sizeOf(png, 'image/png'),
    }
  }, screenshot)
  // The photo is scaled by 1536 / 8000 = 0.192. The poster could be 1536 wide, but nothing is
  // enlarged, so it keeps its pixels and is only written anew, smaller. The panorama is over twice
  // as wide as high, so its pixel count is limited: the square root of 1536² / (8000 × 2000) is
  // 0.384, which gives 3072 × 768.
  expect(sizes).toEqual({
    photo: [1536, 1152, false],
    poster: [1000, 5000, false],
    panorama: [3072, 768, false],
    screenshot: [1280, 800, true],
  })
})

test('of several pictures those that can be shown are taken, small, and long ones can still be read', async () => {
  const { page } = await site.open()
  await page.waitForFunction('"pictures" in window')
  const { taken, told } = await page.evaluate(async () => {
    const file = async (name: string, width: number, height: number) => {
      const canvas = new OffscreenCanvas(width, height)
      canvas.getContext('2d')!.fillRect(0, 0, width / 2, height / 2)
      return new File([await canvas.convertToBlob({ type: 'image/png' })], name)
    }
    // The last one is a single pixel over the greatest height of 20,000. Only height is limited
    // so, and the wide street passes.
    const files = await Promise.all([
      file('photo.png', 3000, 4000),
      file('chat.png', 1080, 9000),
      file('street.png', 9000, 1080),
      file('endless.png', 10, 20_001),
    ])
    const picked = await pictures.BrowserUploadService.browserUpload([new File(['x'], 'IMG_1.heic'), ...files], {
      onlyImages: true,
    })
    // 800 × 200 is scaled by 0.2 to 160 × 40 and drawn in the middle of a square of 160.
    const logo = await pictures.BrowserUploadService.browserUpload([await file('logo.png', 800, 200)], {
      resizeImageOptions: { width: 160, height: 160, isSquare: true },
    })
    const sizes = [...picked, ...logo].map(async ({ fileInfo, file: address }) => {
      const image = Object.assign(new Image(), { src: address })
      await image.decode()
      return [fileInfo.filename, image.width, image.height]
    })
    return { taken: await Promise.all(sizes), told: pictures.popups.map(({ title }) => title()[1].props.text) }
  })
  // The chat is longer than twice its width: the square root of 1536² / (1080 × 9000) is about
  // 0.493, hence 532 × 4434 instead of an unreadable 184 × 1536.
  expect(taken).toEqual([
    ['photo.png', 1152, 1536],
    ['chat.png', 532, 4434],
    ['street.png', 4434, 532],
    ['logo.png', 160, 160],
  ])
  // One popup for the file that can't be decoded, one for the picture that is too high; neither
  // keeps the others from being taken.
  expect(told).toEqual([
    'common.imageupload.notification.title.error.invalid_image_format',
    'common.notification.title.error.file_too_large',
  ])
})
