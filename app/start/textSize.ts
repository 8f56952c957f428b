import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

/** The size of the system's own text, in pixels, for those who haven't chosen another one. */
const USUAL = 17
/** Android offers no more either. */
const LARGEST = 2

const SYSTEM_FONT = 'font: -apple-system-body'

/** How much larger than usual a page's text is on an iPhone whose own text has this size. */
export const textScale = (systemSize: number) => Math.min(LARGEST, Math.max(1, systemSize / USUAL))

function apply() {
  const sample = document.createElement('span')
  sample.style.cssText = `${SYSTEM_FONT}; -webkit-text-size-adjust: 100%`
  document.body.append(sample)
  const scale = textScale(parseFloat(getComputedStyle(sample).fontSize))
  sample.remove()
  document.documentElement.style.setProperty('-webkit-text-size-adjust', `${Math.round(scale * 100)}%`)
}

/** Android enlarges pages by itself; an iPhone only shows what size its user has chosen. */
export function followTextSize() {
  if (!CSS.supports(SYSTEM_FONT)) return
  apply()
  ZvUpdateService.onResumeOrOnline('text-size', apply)
}
