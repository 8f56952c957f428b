/**
 * Draws the pictures that the app delivers (public/images), and those of the phone app, from the SVG files beside this
 * script. Run it after changing one: node images/render.mjs
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { chromium } from 'playwright-core'
import { drawPhonePictures } from './phonePictures.mjs'

const source = new URL('.', import.meta.url)
const target = new URL('../public/images/', import.meta.url)

/** People take an avatar as their profile picture, which the back end only accepts as a photo format. */
const avatars = (await readdir(new URL('avatar', source))).map((file) => ['avatar/' + file, 480, 480, '.jpg'])

const pictures = [
  ['logo.svg', 192, 192, '.png'],
  ['logo.svg', 512, 512, '--splash.png'],
  ['default/default_image_link.svg', 160, 160, '.png'],
  ['store/button_app_store_405x120.svg', 405, 120, '.png'],
  ['store/button_google_play_405x120.svg', 405, 120, '.png'],
  ['signupinstructions/open_link.svg', 288, 288, '.png'],
  ['signupinstructions/click_create_account.svg', 288, 288, '.png'],
  ...avatars,
]

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' })
const page = await browser.newPage()
for (const [file, width, height, ending] of pictures) {
  const svg = await readFile(new URL(file, source), 'base64')
  await page.setViewportSize({ width, height })
  await page.setContent(`<body style="margin:0"><img src="data:image/svg+xml;base64,${svg}" width="100%"></body>`)
  const format = ending.endsWith('jpg') ? { type: 'jpeg', quality: 88 } : { type: 'png', omitBackground: true }
  const path = new URL(file.replace('.svg', ending), target)
  await mkdir(dirname(path.pathname), { recursive: true })
  await writeFile(path, await page.screenshot(format))
}
await drawPhonePictures(page)
await browser.close()
