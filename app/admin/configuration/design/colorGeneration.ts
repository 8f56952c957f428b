import { ColorService, hslToHex } from '@/tenant/ColorService'
import { designColors, type TenantProperties } from '@/tenant/TenantProperties'

/** Saturation and lightness of the soft shades that each hue of a scheme comes in, in percent. */
const SHADES = [
  [50, 42],
  [45, 60],
  [45, 75],
  [35, 30],
] as const
/** The second and third hue lie so many degrees beside the opposite of the first. */
const DISTANCE = 6
/** Every channel is a multiple of this: such colours look the same on every screen. */
const STEP = 0x33

const webSafe = (hex: string) =>
  hex.replace(/[\da-f]{2}/gi, (channel) =>
    (Math.round(Number.parseInt(channel, 16) / STEP) * STEP).toString(16).padStart(2, '0'),
  )

/** Twelve colours that go with one: three hues one after the other, each in four shades. */
export function colorScheme(color: string) {
  const { h, s } = ColorService.hexToHslObject(color)
  const hues = [h, h + 180 - DISTANCE, h + 180 + DISTANCE].map((hue) => hue % 360)
  return hues.flatMap((hue) => SHADES.map(([most, l]) => webSafe(hslToHex({ h: hue, s: s && most, l }))))
}

/** All other colours of the organisation, made of its primary one. */
export function generatedColors(primaryColor: string): Partial<TenantProperties> {
  const scheme = colorScheme(primaryColor)
  const secondaryColor = scheme[8]!
  return {
    // These follow the main ones unless they are set.
    ...Object.fromEntries(designColors.map((name) => [name, undefined])),
    secondaryColor,
    warningColor: secondaryColor,
    noticeColor: ColorService.lightenHexAbsolute(scheme[6]!, 95),
  }
}
