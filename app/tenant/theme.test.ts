/*
 * Checks the path from a tenant record to the painted page: derived colours, the style sheet's
 * text, light or dark, the browser's theme colour and the contrast of the finished look. The
 * painting modules keep their state between tests, among it the last record, the user's choice,
 * the shuffled palette and the stack of dialogs. Tests therefore paint a record first and take
 * their dialogs off the stack again. The system's preference, the stored choice and the writing of
 * the sheet are replaced, so that `sheet` holds what would be applied.
 */
import { flushPromises } from '@vue/test-utils'
import { readFileSync } from 'node:fs'
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { Config } from '@/shell/config'
import { ZvLocalSettings } from '@/shell/storage/ZvLocalSettings'
import { contrast, lookOf } from './look'
import { addDerivedColors } from './tenantColors'
import type { TenantProperties } from './TenantProperties'
import { applyTheme, generateRandomBackgroundColor } from './theme'
import * as themeColor from './themeColor'

const base: TenantProperties = { primaryColor: '#0a6c74', secondaryColor: '#b4532a' }
const WARM = ['#f95738', '#9e0059', '#78a604', '#ffba08', '#9d0606', '#48041c', '#691e06']

/**
 * Stands in for the media query. `applyTheme` asks for it once and keeps it, so the tests share
 * this one object and change it in place.
 */
const system = Object.assign(new EventTarget(), { matches: false })
const meta = document.head.appendChild(document.createElement('meta'))
meta.setAttribute('name', 'theme-color')

/** The painted text: happy-dom doesn't apply it. */
let sheet = ''
/**
 * The colon in the search keeps `--zvWarningColor` from finding `--zvWarningColorLight`. The first
 * match counts, and `:root` is written first, so a look variable gives its light value even while
 * the page is dark.
 */
const variable = (name: string) => sheet.split(`${name}:`)[1]!.split(/;--|\}/)[0]!
/** Paints, and waits until the user's own choice has been read. */
async function paint(record: TenantProperties) {
  // Paints at once with the choice known so far. The stored choice arrives later and can cause a
  // second painting, hence the wait.
  applyTheme(record)
  await flushPromises()
}
function switchSystem(dark: boolean) {
  // Has to be set before the event: the listener paints synchronously and reads `matches` while
  // doing so.
  system.matches = dark
  system.dispatchEvent(new Event('change'))
}

beforeAll(() => vi.stubGlobal('matchMedia', () => system))
beforeEach(() => {
  vi.spyOn(CSSStyleSheet.prototype, 'replaceSync').mockImplementation((text) => void (sheet = text))
  vi.spyOn(ZvLocalSettings, 'getAppTheme').mockResolvedValue(undefined)
})
afterEach(() => {
  vi.restoreAllMocks()
  switchSystem(false)
  Config.isMobileOrTablet = false
})

describe('derived colours', () => {
  // Works on a copy, because `addDerivedColors` writes into the record it gets and `base` is
  // shared by the tests.
  const derive = (own: TenantProperties) => {
    const record = { ...base, ...own }
    addDerivedColors(record)
    return record
  }

  // Only the listed fields are compared. An empty string in a list keeps the palette's colour at
  // that place, so `['', '#000000']` replaces the second one alone. White at lightness 92 is
  // `#ebebeb`, as 0.92 × 255 is about 235. The text `red` is read by index as `r`, `e`, `d`, none
  // of which is a colour, so the palette stays.
  it.each<[string, TenantProperties, TenantProperties]>([
    ['old name of the header colour', { topBarColor: '#123456' }, { topBarBackgroundColor: '#123456' }],
    ['no header colour', {}, { topBarBackgroundColorDefault: base.primaryColor }],
    [
      'one colour of a palette replaced',
      { colorScheme: '3', backgroundColorScheme: ['', '#000000'] },
      { backgroundColorSchemeMerge: WARM.with(1, '#000000') },
    ],
    ['empty list', { colorScheme: '3', backgroundColorScheme: [] }, { backgroundColorSchemeMerge: WARM }],
    ['colourless', { colorScheme: '5' }, { backgroundColorSchemeLightMerge: Array(7).fill('#ebebeb') }],
    [
      'damaged',
      { backgroundColorScheme: 'red' as never },
      { backgroundColorSchemeDefault: derive({}).backgroundColorSchemeMerge },
    ],
  ])('%s', (_, own, expected) => expect(derive(own)).toMatchObject(expected))

  it('needs the two main colours', () => {
    expect(() => derive({ secondaryColor: '' })).toThrow('without primary or secondary colour')
    // A colour needs three or six hex digits, so two count as missing.
    expect(() => derive({ primaryColor: '#12' })).toThrow('without primary or secondary colour')
  })
})

describe('painting', () => {
  it('sets the colours, the title and the browser theme colour', async () => {
    await paint({ ...base, title: 'Hafenwerk' })
    expect(variable('--zvWarningColor')).toBe('#EE441B')
    // The same hue at lightness 80: the highest and lowest channels, `f8` and `a0`, average 204,
    // which is 80 percent of 255.
    expect(variable('--zvWarningColorLight')).toBe('#f8b2a0')
    expect(variable('--zvTopBarBackgroundColor')).toBe(base.primaryColor)
    expect(meta.getAttribute('content')).toBe(base.primaryColor)
    expect(document.title).toBe('Hafenwerk')
  })

  // The limit is strict: a header counts as light only above 90, so exactly 90 doesn't.
  it.each([
    ['#fdfdfd', true],
    ['#e6e5e5', false], // lightness 90
  ])('header %s is light: %s', async (topBarBackgroundColor, light) => {
    await paint({ ...base, topBarBackgroundColor })
    expect(document.body.classList.contains('zv-top-bar-light')).toBe(light)
  })

  it('leaves out what is no colour, so that no text can add rules of its own', async () => {
    await paint({ ...base, noticeColor: 'red;} body{display:none', title: '' })
    expect(variable('--zvNoticeColor')).toBe('#F1F8C7')
  })

  // `themeMobile` is `DARK` in every case, but counts only on a phone whose user has chosen
  // nothing. `personal_automatic` is a choice too: it skips the tenant's setting and, being
  // neither `LIGHT` nor `DARK`, leaves the decision to the system.
  it.each<[string, { user?: 'LIGHT' | 'personal_automatic'; system: boolean; phone?: boolean }, boolean]>([
    ['the user decides', { user: 'LIGHT', system: true }, false],
    ['the system decides', { system: true }, true],
    ['the tenant decides on phones', { system: false, phone: true }, true],
    ['the user hands it to the system', { user: 'personal_automatic', system: false, phone: true }, false],
  ])('light or dark: %s', async (_, { user, system: prefersDark, phone }, dark) => {
    vi.mocked(ZvLocalSettings.getAppTheme).mockResolvedValue(user)
    Config.isMobileOrTablet = phone
    switchSystem(prefersDark)
    await paint({ ...base, themeMobile: 'DARK' })
    expect(document.body.classList.contains('dark')).toBe(dark)
    // Two classes from two sources: `paint` toggles `dark` itself, while Quasar sets `body--dark`,
    // which the dark rule of the sheet selects.
    expect(document.body.classList.contains('body--dark')).toBe(dark)
  })

  it('gives the icons of menus the colours of the latest record and of the appearance', async () => {
    await paint({ ...base, primaryColorMenuDark: '#ffee00' })
    await paint({ ...base, primaryColorMenuDark: '#ffcc00', primaryColorMenu: '#333333' })
    expect(variable('--zv-menu-icon')).toBe('#333333')
    // No wait is needed: the listener repaints synchronously, with the second record. `#ffee00`
    // here would mean that the first one was still in use.
    switchSystem(true)
    expect(variable('--zvPrimaryColorMenu')).toBe('#ffcc00')
  })

  // Relies on an earlier painting in this run, which fills the list with seven different colours.
  // Wherever the counter stands, eight calls in a row go round once and return to the first.
  it('hands out the palette in turns', () => {
    const colors = Array.from({ length: 8 }, generateRandomBackgroundColor)
    expect(new Set(colors).size).toBe(7)
    expect(colors[7]).toBe(colors[0])
  })
})

describe('theme colour', () => {
  const primaryColorLight = '#aabbcc'
  const current = () => meta.getAttribute('content')
  // An administrator sees colours that aren't saved yet.
  beforeEach(() => paint({ ...base, primaryColorLight }))

  it('follows dialogs that close in any order', () => {
    const first = themeColor.pushThemeColorPrimaryColor()
    const second = themeColor.pushThemeColorPrimaryColor()
    // Recolours the entry of `second` instead of adding one. Taking `first` away therefore changes
    // nothing visible, and without `second` the stack is empty and the header's colour returns.
    themeColor.pushThemeColorToStack('#d6f5ff', '#00B1E8')
    expect(current()).toBe('#d6f5ff')
    themeColor.removeThemeColorFromStack(first)
    expect(current()).toBe('#d6f5ff')
    themeColor.removeThemeColorFromStack(second)
    expect(current()).toBe(base.primaryColor)
    // With an empty stack there is no topmost entry: nothing is removed and the header's colour is
    // shown again.
    themeColor.removeThemeColorFromStack()
    expect(current()).toBe(base.primaryColor)
  })

  it('stays with the open dialog when a side menu closes', () => {
    const dialog = themeColor.pushThemeColorPrimaryColor()
    themeColor.pushThemeColorSidemenuOpen()
    expect(current()).toBe('#fdfdfd')
    themeColor.setThemeColorDefault()
    expect(current()).toBe(primaryColorLight)
    // On opening, the second colour was the primary one. An entry remembers only its main colour,
    // so a dialog that comes back to the top gets that for both.
    expect(themeColor.dialogColors.value['--zvModalCustomColorSecondary']).toBe(primaryColorLight)
    // The stack outlives the test, so an entry left here would tint the following ones.
    themeColor.removeThemeColorFromStack(dialog)
  })
})

describe('readable look', () => {
  const TEXTS =
    'text text-secondary primary-text secondary-text post-title link error success warning menu-icon menu-icon-active'.split(
      ' ',
    )
  const onto = (fill: string) => [`on-${fill}`, fill]
  // 11 texts on 4 surfaces, 3 fills with their own text and the active header entry make 48 pairs.
  const PAIRS = [
    ...TEXTS.flatMap((text) => ['surface', 'surface-raised', 'primary-soft', 'note'].map((surface) => [text, surface])),
    ...['primary', 'secondary', 'top-bar'].map(onto),
    ['on-top-bar-active', 'top-bar'],
  ]

  it('reads well with any colour, light and dark', () => {
    const unreadable: string[] = []
    const steps = ['00', '44', '80', 'cc', 'ff']
    // Five steps for each channel give 125 colours.
    const all = steps.flatMap((r) => steps.flatMap((g) => steps.map((b) => `#${r}${g}${b}`)))
    for (const [index, primaryColor] of all.entries()) {
      const record = {
        primaryColor,
        secondaryColor: all.at(-index)!,
        warningColor: all.at(index - 40)!,
        noticeColor: all.at(index - 70)!,
      }
      addDerivedColors(record)
      for (const dark of [false, true]) {
        const look = lookOf(record, dark)
        for (const [text, surface] of PAIRS) {
          const found = contrast(look[`--zv-${text}`]!, look[`--zv-${surface}`]!)
          // Written as a negation so that `NaN` counts as unreadable; `found < 4.5` would let it
          // pass. Collecting the pairs shows every failure at once.
          if (!(found >= 4.5)) unreadable.push(`${primaryColor} ${dark} ${text} on ${surface}: ${found}`)
        }
      }
    }
    expect(unreadable).toEqual([])
  })

  it('is what the style sheet holds for the built-in colours', () => {
    const css = readFileSync('styles/theme.css', 'utf8')
    const record = { ...base }
    addDerivedColors(record)
    for (const [dark, selector] of [
      [false, ':root {'],
      [true, 'body.body--dark {'],
    ] as const) {
      const block = css.slice(css.indexOf(selector)).split('}')[0]!
      // The dark block only has to hold what differs from the light one. For the light block
      // nothing is left out.
      const light = dark ? lookOf(record, false) : {}
      const own = Object.entries(lookOf(record, dark)).filter(([name, value]) => light[name] !== value)
      // Compares the exact spelling, with one space after the colon and a semicolon. Further lines
      // in the style sheet go unnoticed.
      for (const [name, value] of own) expect(block).toContain(`${name}: ${value};`)
    }
  })
})
