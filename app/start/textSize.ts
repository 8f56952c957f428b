import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

/** The size of the system's own text, in pixels, for those who haven't chosen another one. */
const USUAL = 17
/** Android offers no more either. */
const LARGEST = 2

const SYSTEM_FONT = 'font: -apple-system-body'

/** How much larger than usual a page's text is on an iPhone whose own text has this size. */
export const textScale = (systemSize: number) => Math.min(LARGEST, Math.max(1, systemSize / USUAL))

function apply() {
  const { classList, style } = document.documentElement
  const sample = document.createElement('span')
  sample.textContent = '0'
  document.body.append(sample)
  if (CSS.supports(SYSTEM_FONT)) {
    sample.style.cssText = `${SYSTEM_FONT}; -webkit-text-size-adjust: 100%`
    const scale = textScale(parseFloat(getComputedStyle(sample).fontSize))
    document.body.style.setProperty('-webkit-text-size-adjust', `${Math.round(scale * 100)}%`) // Quasar sets it there
  }
  sample.style.cssText = 'position: absolute; font: 100px/1 serif'
  const scale = sample.offsetHeight / 100
  sample.remove()
  classList.toggle('zv-large-text', scale > 1)
  style.setProperty('--zv-text-scale', `${scale}`)
}

/**
 * Android enlarges pages by itself; an iPhone only shows what size its user has chosen. Style sheets know how much larger
 * text is, for what has a height of its own.
 */
export function followTextSize() {
  apply()
  ZvUpdateService.onResumeOrOnline('text-size', apply)
}
