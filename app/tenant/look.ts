import { ColorService, hslToHex, luminance } from './ColorService'
import { effectiveColor } from './tenantColors'
import type { TenantProperties } from './TenantProperties'

/** How well two colours can be told apart: 1 to 21. Text needs 4.5. */
export function contrast(one: string, other: string) {
  const [dark, light] = [luminance(one), luminance(other)].toSorted((a, b) => a - b) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

/** The nearest colour of the same hue that stands out from all these backgrounds. */
function standOut(color: string, backgrounds: string[], atLeast: number, dark: boolean) {
  let { l } = ColorService.hexToHslObject(color)
  let result = color
  while (backgrounds.some((background) => contrast(result, background) < atLeast) && (dark ? l < 100 : l > 0)) {
    l = dark ? Math.min(100, l + 1) : Math.max(0, l - 1)
    result = ColorService.lightenHexAbsolute(color, l)
  }
  return result
}

export const textOn = (background: string, wanted = '#ffffff') =>
  [wanted, '#ffffff'].find((text) => contrast(text, background) >= 4.5) ?? '#000000'

/** A quiet background in the hue of a colour. */
export function softColor(color: string, dark: boolean) {
  const { h, s } = ColorService.hexToHslObject(color)
  return hslToHex(dark ? { h, s: Math.min(s, 30), l: 20 } : { h, s: Math.min(s, 55), l: 92 })
}

/**
 * The style variables that screens are made of (styles/theme.css tells what each is for), readable with whatever
 * colours an organisation has chosen. The greys carry a hint of its primary colour.
 */
export function lookOf(record: TenantProperties, dark: boolean): Record<string, string> {
  const primaryColor = record.primaryColor!
  const { h, s } = ColorService.hexToHslObject(primaryColor)
  const grey = (saturation: number, l: number) => hslToHex({ h, s: Math.min(s, saturation), l })

  const surface = dark ? grey(14, 8) : grey(28, 97)
  const raised = dark ? grey(12, 12.5) : '#ffffff'
  const soft = softColor(primaryColor, dark)
  const text = dark ? grey(12, 92) : grey(18, 12)
  const backgrounds = [surface, raised, soft]
  const readable = (color: string) => standOut(color, backgrounds, 4.5, dark)
  const fill = (color: string) => standOut(color, [surface, raised], dark ? 2 : 1.4, dark)

  const primary = fill(primaryColor)
  const secondary = fill(record.secondaryColor!)
  const topBar = effectiveColor(record, 'topBarBackgroundColor')
  const topBarIsDark = textOn(topBar) === '#ffffff'
  const menu = (name: 'primaryColorMenu' | 'secondaryColorMenu') =>
    readable(effectiveColor(record, dark ? `${name}Dark` : name))
  const postTitle = effectiveColor(record, 'titleColorDashboardArticle')
  // Black titles are meant as plain text: in the dark they would be paler than the words below them.
  const isPlainTitle = ColorService.hexToHslObject(postTitle).l < 15
  return {
    '--zv-primary': primary,
    '--zv-on-primary': textOn(primary),
    '--zv-primary-text': readable(primaryColor),
    '--zv-primary-soft': soft,
    '--zv-secondary': secondary,
    '--zv-on-secondary': textOn(secondary),
    '--zv-secondary-text': readable(record.secondaryColor!),
    '--zv-top-bar': topBar,
    '--zv-on-top-bar': textOn(topBar, effectiveColor(record, 'topBarButtonPrimaryColor')),
    '--zv-on-top-bar-active': standOut(
      effectiveColor(record, 'topBarButtonSecondaryColor'),
      [topBar],
      4.5,
      topBarIsDark,
    ),
    '--zv-logo-ground': record.iconURL ? topBar : 'transparent',
    '--zv-menu-icon': menu('primaryColorMenu'),
    '--zv-menu-icon-active': menu('secondaryColorMenu'),
    // What can be read on the soft colour can be read on this one too.
    '--zv-note': standOut(effectiveColor(record, 'noticeColor').toLowerCase(), [text], contrast(text, soft), !dark),
    '--zv-surface': surface,
    '--zv-surface-raised': raised,
    '--zv-text': text,
    '--zv-text-secondary': readable(grey(10, dark ? 68 : 38)),
    '--zv-border': dark ? grey(12, 24) : grey(20, 87),
    '--zv-link': readable(effectiveColor(record, 'externalLinkColor')),
    '--zv-post-title': dark && isPlainTitle ? text : readable(postTitle),
    '--zv-error': readable('#c62828'),
    '--zv-success': readable('#1b7f4b'),
    '--zv-warning': readable(effectiveColor(record, 'warningColor')),
  }
}
