// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { readdirSync, readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { http } from '@/shell/http/http'
import { servePage } from '@/testing/servePage'
import { DocumentDataService } from '../../data/DocumentDataService'
import { UploadDocumentService } from '../UploadDocumentService'
import { withoutMetadata } from './withoutMetadata'

const FOLDER = new URL('testdata/', import.meta.url)
const picture = (name: string) => new File([readFileSync(new URL(name, FOLDER))], name)

/** All of them were taken by Erika Muster, with a "Kamerawerk Modell 100", at 48° 8′ 13.75″ north. */
const SECONDS_NORTH = ['\0\0\0\x37\0\0\0\x04', '\x37\0\0\0\x04\0\0\0']
/** Without it no program can develop what its sensor has seen. */
const CAMERA = ['Kamerawerk', 'Modell']
/**
 * The seconds are a fraction, 55 / 4 = 13.75, searched for in both byte orders because TIFF tables
 * may use either.
 */
const SECRETS = [...CAMERA, 'Erika', 'Muster', '2024:05', '48.1', 'GPS', ...SECONDS_NORTH]
const secretsIn = (content: Uint8Array) => {
  // Latin-1 turns each byte into one character, so binary numbers can be searched for like text.
  const bytes = Buffer.from(content).toString('latin1')
  return SECRETS.filter((secret) => bytes.includes(secret))
}

const backend = useBackend()
let site: Awaited<ReturnType<typeof servePage>>
beforeAll(async () => void (site = await servePage('')))
// `site` stays unset if the page couldn't be served; the hook then doesn't add a second error.
afterAll(() => site?.stop())

// Each file in the folder becomes a case of its own, so a new sample has to contain the name
// checked first.
test.each(readdirSync(FOLDER))('%s leaves without place, people, camera and time', async (name) => {
  // Without this, a sample that never held any notes would pass as well.
  expect(secretsIn(readFileSync(new URL(name, FOLDER)))).toContain('Erika')
  await backend.signInHere('mara')
  const stored = await UploadDocumentService.addChannelDocumentOnBrowser('c1', picture(name), false).done
  const { data } = await http.get<Buffer>(DocumentDataService.getChannelDocumentUrl('c1', stored!.galleryId), {
    responseType: 'arraybuffer',
  })
  // An empty or very short answer would hold no secrets either.
  expect(data.length).toBeGreaterThan(100)
  // Raw pictures must still have both camera texts, in the order of `SECRETS`, since `toEqual`
  // compares order too.
  expect(secretsIn(data)).toEqual(name.startsWith('raw') ? CAMERA : [])
})

test('a layered picture keeps its layers', async () => {
  expect(await (await withoutMetadata(picture('scan.tif'))).text()).toContain('Background-Layer')
})

test.each(['photo.jpg', 'photo.png', 'photo.webp', 'photo.avif', 'moving.gif'])('%s looks as before', async (name) => {
  const { page } = await site.open()
  const type = `image/${name.split('.')[1]!.replace('jpg', 'jpeg')}`
  // Decodes in a real browser. Arguments of `evaluate` are serialised on their way to the page, so
  // the bytes travel as base64.
  const look = async (file: Blob) =>
    page.evaluate(
      async ([content, type]) => {
        const data = Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))
        const decoder = new ImageDecoder({ data, type })
        await decoder.tracks.ready
        // The bitmap below shows a single frame, so a lost animation would be noticed only by this
        // count.
        const frames = decoder.tracks.selectedTrack!.frameCount
        // By default this applies the orientation noted in the file, so losing it would change
        // size or pixels.
        const bitmap = await createImageBitmap(new Blob([data], { type }))
        const { width, height } = bitmap
        const context = new OffscreenCanvas(width, height).getContext('2d')!
        context.drawImage(bitmap, 0, 0)
        return { frames, width, height, pixels: context.getImageData(0, 0, width, height).data.join() }
      },
      [Buffer.from(await file.arrayBuffer()).toString('base64'), type] as const,
    )
  expect(await look(await withoutMetadata(picture(name)))).toEqual(await look(picture(name)))
})
