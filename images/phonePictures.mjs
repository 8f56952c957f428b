import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

const at = (path) => new URL(`../${path}`, import.meta.url)

/** Runs in the page: what lies behind the picture of the logo, the middle of what it shows there, and how far that reaches. */
function measure() {
  const size = 512
  const context = new OffscreenCanvas(size, size).getContext('2d')
  const image = document.querySelector('img')
  const [width, height] = [image.width, image.height].map((side) => (side * size) / Math.max(image.width, image.height))
  context.drawImage(image, (size - width) / 2, (size - height) / 2, width, height)
  const [red, green, blue, opacity] = context.getImageData(size / 2, 2, 1, 1).data
  const isTile = opacity === 255
  const behind = isTile ? [red, green, blue] : [255, 255, 255]
  context.globalCompositeOperation = 'destination-over'
  context.fillStyle = `rgb(${behind.join()})`
  context.fillRect(0, 0, size, size)

  const { data } = context.getImageData(0, 0, size, size)
  const differs = (index) => behind.some((value, part) => Math.abs(data[index * 4 + part] - value) > 24)
  const shown = [...Array(size * size).keys()].filter(differs)
  const middleOf = (values) => {
    const sorted = values.sort((a, b) => a - b)
    return (sorted[0] + sorted.at(-1)) / 2
  }
  const x = middleOf(shown.map((index) => index % size))
  const y = middleOf(shown.map((index) => Math.floor(index / size)))
  const distances = shown.map((index) => Math.hypot((index % size) - x, Math.floor(index / size) - y))
  const reach = distances.reduce((one, other) => Math.max(one, other)) // too many to be arguments
  const colour = `#${behind.map((value) => value.toString(16).padStart(2, '0')).join('')}`
  return { isTile, colour, x: x / size, y: y / size, reach: reach / size }
}

/** Draws the logo as icon and splash screen of the phone app, as both systems want them. */
export async function drawPhonePictures(page) {
  const logo = await readFile(at('images/logo.svg'))
  const picture = (style) => `<img style="${style}" src="data:image/svg+xml;base64,${logo.toString('base64')}">`

  /** A square with that point of the logo in its middle. */
  async function draw(path, size, { width, x = 0.5, y = 0.5, background }) {
    await page.setViewportSize({ width: size, height: size })
    const corner = `left: ${size / 2 - x * width}px; top: ${size / 2 - y * width}px`
    const place = `position: absolute; ${corner}; width: ${width}px; height: ${width}px; object-fit: contain`
    await page.setContent(`<body style="overflow: hidden; background: ${background}">${picture(place)}</body>`)
    await mkdir(dirname(at(path).pathname), { recursive: true })
    await writeFile(at(path), await page.screenshot({ omitBackground: !background }))
  }
  async function name(path, colours) {
    const lines = Object.entries(colours).map(([key, value]) => `    <color name="${key}">${value}</color>\n`)
    await mkdir(dirname(at(path).pathname), { recursive: true })
    await writeFile(at(path), `<?xml version="1.0" encoding="utf-8"?>\n<resources>\n${lines.join('')}</resources>\n`)
  }

  await page.setContent(picture('width: 512px'))
  const { isTile, colour, reach, ...middle } = await page.evaluate(measure)
  /** Systems cut icons into shapes of their own: what the logo shows keeps away from the edge. */
  const icon = (size) => ({ ...middle, width: (size * 0.4) / reach })
  await draw('phone/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png', 1024, { ...icon(1024), background: colour })
  // Safari's bookmarks, home screens of iPhones and links in their messages show this one.
  await draw('public/images/touch_icon.png', 180, { ...icon(180), background: colour })
  // Of 108 parts Android shows the inner 72.
  await draw('phone/res/mipmap-xxxhdpi/ic_launcher_foreground.png', 432, icon(288))
  await name('phone/res/values/ic_launcher_background.xml', { ic_launcher_background: colour })

  // The page goes on with the same colours, and the logo at the same place.
  const [night, light] = (await readFile(at('public/firstPaint.js'), 'utf8')).match(/#[\da-f]{6}/g)
  const dark = isTile ? night : light // dark words of a logo would be lost in the night
  const splash = 'phone/Assets.xcassets/Splash.imageset/splash'
  await draw(`${splash}.png`, 2732, { width: 312, background: light })
  await draw(`${splash}-dark.png`, 2732, { width: 312, background: dark })
  await draw('phone/res/drawable-xxxhdpi/splash_icon.png', 1152, { width: 384 })
  await name('phone/res/values/splash.xml', { splash: light })
  await name('phone/res/values-night/splash.xml', { splash: dark })

  await copyFile(at('images/logo.svg'), at('phone/logo.svg')) // by which `npm run phone` finds them outdated
}
