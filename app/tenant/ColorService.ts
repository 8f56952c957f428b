/**
 * Converts colours between hex and HSL, shifts their lightness and picks a text colour that can be
 * read on them. Hex input is split into three channels from 0 to 255, from which HSL values,
 * luminance and brightness are derived. Changing the lightness goes through HSL and back to hex,
 * so rounding to tenths can move a channel slightly.
 */
export interface HslObject {
  /** Whole degrees, 0 to 359. */
  h: number
  /** Percent with at most one decimal, as is the lightness. */
  s: number
  l: number
}

const clamp = (value: number, max: number) => Math.min(max, Math.max(0, value))
const toHex = (channels: number[]) => channels.map((channel) => channel.toString(16).padStart(2, '0')).join('')
const toText = ({ h, s }: HslObject, l: number) => `hsl(${h},${s}%,${l}%)`

/** Reads "#rrggbb" and "#rgb"; a text of another length counts as black. */
function channelsOf(hex: string): [number, number, number] {
  // Doubles each character and drops the extra `#`: "#abc" becomes "##aabbcc", then "#aabbcc".
  const digits = hex.length === 4 ? hex.replace(/./g, '$&$&').slice(1) : hex
  if (digits.length !== 7) return [0, 0, 0]
  return [1, 3, 5].map((start) => parseInt(digits.slice(start, start + 2), 16)) as [number, number, number]
}

/** Calculates with whole numbers up to the one division, so that halves are rounded exactly. */
function hexToHslObject(hex: string): HslObject {
  const [red, green, blue] = channelsOf(hex)
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const l = Math.round((1000 * (max + min)) / 510) / 10
  const delta = max - min
  // Greys have no hue, and going on would divide by zero.
  if (!delta) return { h: 0, s: 0, l }
  const s = Math.round((1000 * delta) / (255 - Math.abs(max + min - 255))) / 10
  // Assumes that blue is strongest; the next two lines replace the value if green or red is.
  let h = (60 * (red - green)) / delta + 240
  if (max === green) h = (60 * (blue - red)) / delta + 120
  if (max === red) h = (60 * (green - blue)) / delta
  // Hues just below red come out negative: `#ff0080` gives -30, which becomes 330.
  return { h: (Math.round(h) + 360) % 360, s, l }
}

export function hslToHex({ h, s, l }: HslObject) {
  const chroma = (1 - Math.abs((2 * l) / 100 - 1)) * (s / 100)
  const second = chroma * (1 - Math.abs(((h / 60) % 2) - 1))
  const sectors = [
    [chroma, second, 0],
    [second, chroma, 0],
    [0, chroma, second],
    [0, second, chroma],
    [second, 0, chroma],
    [chroma, 0, second],
  ]
  // Lifts the channels to the wanted lightness: red at 70% has chroma 0.6 and offset 0.4, hence
  // `#ff6666`.
  const offset = l / 100 - chroma / 2
  // The hue has to be below 360, as there are only the sectors 0 to 5.
  return `#${toHex(sectors[Math.floor(h / 60)]!.map((value) => Math.round((value + offset) * 255)))}`
}

/** How bright a colour looks, from 0 to 1. */
export function luminance(hex: string) {
  const [red, green, blue] = channelsOf(hex).map((channel) => {
    const c = channel / 255
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

function lightenHexAbsolute(hex: string, lightness: number) {
  // An empty text comes back as it is instead of turning into a grey.
  return hex && hslToHex({ ...hexToHslObject(hex), l: lightness })
}

function lightenHex(hex: string, amount: number) {
  return hex && lightenHexAbsolute(hex, clamp(hexToHslObject(hex).l + amount, 100))
}

function adjustBrightness(color: string, delta: number) {
  const hash = color.startsWith('#') ? '#' : ''
  // Channels stop at 0 and 255: "10ff30" with -32 gives "00df10".
  return hash + toHex(channelsOf(`#${color.slice(hash.length)}`).map((channel) => clamp(channel + delta, 255)))
}

export const ColorService = {
  hexToHslObject,
  hexToHsl: (hex: string) => toText(hexToHslObject(hex), hexToHslObject(hex).l),
  darkenHsl: (hsl: HslObject, amount: number) => toText(hsl, clamp(hsl.l - amount, 100)),
  lightenHsl: (hsl: HslObject, amount: number) => toText(hsl, clamp(hsl.l + amount, 100)),
  tintHsl: toText,
  lightenHex,
  lightenHexAbsolute,
  // `#fdfdfd` has 99.2 and counts as light, `#F1F8C7` has 87.6 and doesn't.
  isLightColor: (hex: string) => hexToHslObject(hex).l > 95,
  /** The readable text colour on this background: a hex colour or "white". */
  getContrastColor: (color: string | undefined) =>
    !color || color === 'white' || luminance(color) > 0.26 ? 'black' : 'white',
  adjustBrightness,
}
