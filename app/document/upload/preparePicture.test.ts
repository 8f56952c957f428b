// @vitest-environment node
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { servePage } from '@/testing/servePage'
import type { prepareForText } from './preparePicture'

declare const pictures: { prepareForText: typeof prepareForText }

let site: Awaited<ReturnType<typeof servePage>>
beforeAll(async () => {
  site = await servePage(`import * as pictures from '/app/document/upload/preparePicture'; window.pictures = pictures`)
})
afterAll(() => site?.stop())

test('in a text photos are as large as needed, what is long can be read, and screenshots stay sharp', async () => {
  const { page } = await site.open()
  await page.waitForFunction('"pictures" in window')
  const screenshot = readFileSync('docs/start.png').toString('base64')
  const sizes = await page.evaluate(async (content) => {
    const drawn = async (width: number, height: number) => {
      const canvas = new OffscreenCanvas(width, height)
      canvas.getContext('2d')!.fillRect(0, 0, width / 2, height / 2)
      return canvas.convertToBlob({ type: 'image/jpeg', quality: 1 })
    }
    const sizeOf = async (picture: Blob, type = 'image/jpeg') => {
      const prepared = await pictures.prepareForText(new File([picture], 'picture', { type }))
      const { width, height } = await createImageBitmap(prepared)
      return [width, height, prepared.size === picture.size]
    }
    const png = new Blob([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))])
    return {
      photo: await sizeOf(await drawn(8000, 6000)),
      poster: await sizeOf(await drawn(1000, 5000)),
      screenshot: await sizeOf(png, 'image/png'),
    }
  }, screenshot)
  expect(sizes).toEqual({ photo: [1536, 1152, false], poster: [1000, 5000, false], screenshot: [1280, 800, true] })
})
