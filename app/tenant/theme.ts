/*
 * Turns a tenant record into the colours of the whole page. `applyTheme` completes the record,
 * keeps a copy in `painted` and calls `paint`, which writes one style sheet and updates the
 * classes, the browser's bars and the first paint. The same `paint` runs again from that copy when
 * the system switches between light and dark, or when the user's stored choice turns out to
 * differ. Placeholder backgrounds exist only after the first `applyTheme`.
 */
import { Dark } from 'quasar'
import { Config } from '@/shell/config'
import { pageTitle } from '@/shell/pageTitle'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { ColorService as colors } from './ColorService'
import { keepFirstPaint } from './firstPaint'
import { lookOf } from './look'
import { addDerivedColors, effectiveColor } from './tenantColors'
import type { TenantProperties } from './TenantProperties'
import { repaintThemeColor } from './themeColor'

/** The record painted last; a copy, since administrators go on typing in theirs. */
let painted: TenantProperties | undefined
/** What the user has chosen: "LIGHT", "DARK", "personal_automatic" or nothing. */
let userAppearance: string | undefined
let systemPrefersDark: MediaQueryList | undefined
let sheet: CSSStyleSheet | undefined
let sheetText = ''

/** Placeholder backgrounds: the first palette of this run in random order, handed out in turns. */
let backgrounds: string[] = []
let nextBackground = 0

/**
 * Shuffles from the end: with seven colours, the last place swaps with a random one of all seven,
 * then the sixth with one of the first six, and so on. It copies first, as the list belongs to the
 * record.
 */
function shuffle(list: string[]) {
  const shuffled = [...list]
  for (let n = shuffled.length; n > 0; n--) {
    const j = Math.floor(Math.random() * n)
    ;[shuffled[n - 1], shuffled[j]] = [shuffled[j]!, shuffled[n - 1]!]
  }
  return shuffled
}

/**
 * Before the first `applyTheme` the list is empty; the index is then `NaN` and the result
 * `undefined`.
 */
export const generateRandomBackgroundColor = () => backgrounds[nextBackground++ % backgrounds.length]

/**
 * The user's choice comes first, then the tenant's for this kind of device. Any other value, such
 * as `personal_automatic`, leaves it to the system, and without an answer from there it is light.
 */
function isDark(record: TenantProperties) {
  const appearance = userAppearance || (Config.isMobileOrTablet ? record.themeMobile : record.themeDesktop)
  if (appearance === 'LIGHT' || appearance === 'DARK') return appearance === 'DARK'
  return Boolean(systemPrefersDark?.matches)
}

/** The colours by the names that the organisations' own settings give them. */
function colorVariables(record: TenantProperties, dark: boolean): Record<string, string> {
  // Present, because `addDerivedColors` throws for a record without both main colours.
  const primary = record.primaryColor!
  const secondary = record.secondaryColor!
  const effective = (name: Parameters<typeof effectiveColor>[1]) => effectiveColor(record, name)
  const menuPrimary = effective(dark ? 'primaryColorMenuDark' : 'primaryColorMenu')
  const menuSecondary = effective(dark ? 'secondaryColorMenuDark' : 'secondaryColorMenu')
  // The names count from 1: index 0 becomes `--zvbackgroundSchemeColor1` and
  // `--zvbackgroundSchemeColor1Light`.
  const schemes = record.backgroundColorSchemeMerge!.flatMap((color, index) => [
    [`--zvbackgroundSchemeColor${index + 1}`, color],
    [`--zvbackgroundSchemeColor${index + 1}Light`, record.backgroundColorSchemeLightMerge![index]],
  ])
  return {
    '--zvPrimaryColor': primary,
    '--zvSecondaryColor': secondary,
    '--zvTertiaryColor': primary,
    '--zvQuaternaryColor': primary,
    '--zvTopBarBackgroundColor': effective('topBarBackgroundColor'),
    '--zvTopBarButtonPrimaryColor': effective('topBarButtonPrimaryColor'),
    '--zvTopBarButtonSecondaryColor': effective('topBarButtonSecondaryColor'),
    '--zvPrimaryColorLight': effective('primaryColorLight'),
    '--zvSecondaryColorLight': effective('secondaryColorLight'),
    '--zvNoticeColor': effective('noticeColor'),
    '--zvWarningColor': effective('warningColor'),
    '--zvWarningColorLight': colors.lightenHexAbsolute(effective('warningColor'), 80),
    '--zvExternalLinkColor': effective('externalLinkColor'),
    '--zvExternalLinkColorLight': colors.lightenHex(effective('externalLinkColor'), 20),
    '--zvTitleColorDashboardArticle': effective('titleColorDashboardArticle'),
    '--zvPrimaryColorLightRichTextEditor': colors.lightenHexAbsolute(primary, 95),
    ...Object.fromEntries(schemes),
    ...shades('--zvPrimaryColorHSL', primary, 20),
    ...shades('--zvSecondaryColorHSL', secondary, 20),
    '--zvPrimaryColorMenu': menuPrimary,
    '--zvSecondaryColorMenu': menuSecondary,
    ...shades('--zvPrimaryColorMenuHSL', menuPrimary, 30),
  }
}

/**
 * `lighter` is both the amount and part of the name: 20 gives `--lightened-20`, so style rules
 * depend on the number passed.
 */
function shades(name: string, color: string, lighter: number) {
  const hsl = colors.hexToHslObject(color)
  return {
    [name]: colors.hexToHsl(color),
    [`${name}--darkened-05`]: colors.darkenHsl(hsl, 5),
    [`${name}--lightened-05`]: colors.lightenHsl(hsl, 5),
    [`${name}--lightened-${lighter}`]: colors.lightenHsl(hsl, lighter),
    [`${name}--tinted`]: colors.tintHsl(hsl, 97),
  }
}

/**
 * Values go in unescaped, and a `;` or `}` in one would end its declaration or the rule.
 * `colorVariables` therefore takes the record's colours only after `isColor` has accepted them.
 */
const rule = (selector: string, variables: Record<string, string>) =>
  `${selector}{${Object.entries(variables)
    .map(([name, value]) => `${name}:${value}`)
    .join(';')}}`

/** Writes all variables as one style sheet, which takes a fraction of the time of single ones. */
function paint() {
  if (!painted) return
  const dark = isDark(painted)
  // Has to come before `repaintThemeColor`, which reads this class to decide whether a dialog's
  // colour must be softened.
  document.body.classList.toggle('dark', dark)
  Dark.set(dark)
  repaintThemeColor(painted)
  keepFirstPaint(lookOf(painted, dark)['--zv-surface']!, dark)
  // The light look applies everywhere and the dark one overrides it on screens only, so a dark
  // page still prints light.
  const text =
    rule(':root', { ...colorVariables(painted, dark), ...lookOf(painted, false) }) +
    `@media screen{${rule('body.body--dark', lookOf(painted, true))}}` // paper is white
  // Both looks are in the text, so a switch to dark alters it only if the menu colours differ;
  // otherwise the classes do all the work.
  if (text === sheetText) return
  if (!sheet) {
    sheet = new CSSStyleSheet()
    document.adoptedStyleSheets.push(sheet)
  }
  sheet.replaceSync(text)
  // Set last, so that a write that failed is tried again at the next painting.
  sheetText = text
}

async function followUserAppearance() {
  try {
    const appearance = (await ZvLocalSettings.getAppTheme()) as string | undefined
    // Without a stored choice both are `undefined`, which spares a second painting. If reading
    // fails, the last known choice stays in force.
    if (appearance === userAppearance) return
    userAppearance = appearance
    paint()
  } catch (error) {
    zvRemoteLogger.error('TenantConfigurationService: Error reading the appearance', error)
  }
}

/** Recolours the app at once and adds the derived colours to the record. */
export function applyTheme(record: TenantProperties) {
  // Comes first: it may throw, and then the previous painting stays untouched. The steps below
  // also read the fields it adds.
  addDerivedColors(record)
  // Filled once per run, so later records don't change the placeholders.
  if (!backgrounds.length) backgrounds = shuffle(record.backgroundColorSchemeMerge!)
  if (!systemPrefersDark) {
    systemPrefersDark = matchMedia('(prefers-color-scheme: dark)')
    systemPrefersDark.addEventListener('change', paint)
  }
  painted = { ...record }
  paint()
  const topBar = effectiveColor(record, 'topBarBackgroundColor')
  document.body.classList.toggle('zv-top-bar-light', colors.hexToHslObject(topBar).l > 90)
  pageTitle.tenantAppTitle = record.title ?? ''
  // Not awaited: the page already has its colours and is repainted only if the stored choice
  // differs.
  void followUserAppearance()
}
