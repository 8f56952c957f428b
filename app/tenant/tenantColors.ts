import { ColorService } from './ColorService'
import type { DesignColor, TenantProperties } from './TenantProperties'

/** The background colours of groups and channels, by the record's `colorScheme`; the first is for all other values. */
const PALETTES: Record<string, string[]> = {
  colored: ['#00B1E8', '#8D00E8', '#00D32D', '#0f8102', '#E55C00', '#2400D3', '#EF2200'],
  '1': ['#0f4c5c', '#804207', '#4d202c', '#2f3031', '#43334d', '#5d230f', '#31444d'],
  '2': ['#4109be', '#09808c', '#3d5a80', '#1861bb', '#914294', '#038c78', '#045b7e'],
  '3': ['#f95738', '#9e0059', '#78a604', '#ffba08', '#9d0606', '#48041c', '#691e06'],
  '4': ['#d6f5ff', '#efd6ff', '#d6ffdf', '#f5ffd6', '#ffe7d6', '#ddd6ff', '#ffdcd6'],
  '5': Array(7).fill('#FFFFFF'),
}

/** A record that an administrator is just typing, or that a store has damaged, may hold anything. */
export const isColor = (color: unknown): color is string =>
  typeof color === 'string' && /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(color)

const merge = (own: string[] | undefined, defaults: string[]) =>
  defaults.map((color, index) => (isColor(own?.[index]) ? own[index] : color))

/** Adds the colours that follow from the record's own. Fails without the two that everything is made of. */
export function addDerivedColors(record: TenantProperties) {
  const { primaryColor: primary, secondaryColor: secondary } = record
  if (!isColor(primary) || !isColor(secondary)) throw new Error('Tenant record without primary or secondary colour')
  const palette = PALETTES[record.colorScheme || 'colored'] ?? PALETTES.colored!
  const merged = merge(record.backgroundColorScheme, palette)
  const light = merged.map((color) => ColorService.lightenHexAbsolute(color, 92))
  Object.assign(record, {
    primaryColorLightDefault: ColorService.lightenHexAbsolute(primary, 82),
    secondaryColorLightDefault: ColorService.lightenHexAbsolute(secondary, 82),
    primaryColorMenuDefault: primary,
    secondaryColorMenuDefault: secondary,
    primaryColorMenuDarkDefault: primary,
    secondaryColorMenuDarkDefault: secondary,
    topBarBackgroundColorDefault: primary,
    topBarButtonPrimaryColorDefault: '#fdfdfd',
    topBarButtonSecondaryColorDefault: secondary,
    noticeColorDefault: '#F1F8C7',
    warningColorDefault: '#EE441B',
    externalLinkColorDefault: primary,
    titleColorDashboardArticleDefault: secondary,
    backgroundColorSchemeDefault: [...palette],
    backgroundColorSchemeMerge: merged,
    backgroundColorSchemeLightDefault: light,
    backgroundColorSchemeLightMerge: merge(record.backgroundColorSchemeLight, light),
  } satisfies TenantProperties)
  if (record.topBarColor) record.topBarBackgroundColor ??= record.topBarColor
}

/** The colour in force: the record's own, else its default. Empty before a record has been applied. */
export function effectiveColor(record: TenantProperties, name: DesignColor) {
  const own = record[name]
  return isColor(own) ? own : (record[`${name}Default`] ?? '')
}
