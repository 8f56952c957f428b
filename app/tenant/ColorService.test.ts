/*
 * Pins the colour functions to exact results, above all where rounding, clamping or a threshold
 * decides. For `#110f0f` the saturation is 2000 / 32 = 62.5 tenths of a percent, which must become
 * 6.3 and not 6.2. `#8c8c8c` has a luminance of about 0.262, just above the 0.26 from which text
 * turns black.
 */
import { expect, test } from 'vitest'
import { ColorService as colors } from './ColorService'

/**
 * Each row holds a title, a result and the expected value. The results are calculated while the
 * file loads, so a function that throws stops the whole table and not just its own row.
 */
const cases: [string, unknown, unknown][] = [
  ['hsl of red', colors.hexToHsl('#ff0000'), 'hsl(0,100%,50%)'],
  ['hsl with decimals', colors.hexToHsl('#c33c33'), 'hsl(4,58.5%,48.2%)'],
  ['hsl of the warning colour', colors.hexToHsl('#EE441B'), 'hsl(12,86.1%,52%)'],
  ['hsl of a short colour', colors.hexToHslObject('#abc'), { h: 210, s: 25, l: 73.3 }],
  ['a hue just below red', colors.hexToHsl('#ff0001'), 'hsl(0,100%,50%)'],
  ['a hue far below red', colors.hexToHsl('#ff0080'), 'hsl(330,100%,50%)'],
  ['an exact half is rounded up', colors.hexToHsl('#110f0f'), 'hsl(0,6.3%,6.3%)'],
  ['another length is black', colors.hexToHsl('#12'), 'hsl(0,0%,0%)'],
  ['lightness 92', colors.lightenHexAbsolute('#00B1E8', 92), '#d6f5ff'],
  ['lightness 82', colors.lightenHexAbsolute('#c33c33', 82), '#ecbab6'],
  ['lightness below its own', colors.lightenHexAbsolute('#fdfdfd', 82), '#d1d1d1'],
  ['lighter by 20', colors.lightenHex('#ff0000', 20), '#ff6666'],
  ['lighter than white', colors.lightenHex('#fdfdfd', 20), '#ffffff'],
  ['no colour', colors.lightenHex('', 20), ''],
  ['darker than black', colors.darkenHsl({ h: 1, s: 2, l: 3 }, 5), 'hsl(1,2%,0%)'],
  ['lighter than full', colors.lightenHsl({ h: 1, s: 2, l: 99.2 }, 5), 'hsl(1,2%,100%)'],
  ['tint', colors.tintHsl({ h: 1, s: 2, l: 3 }, 97), 'hsl(1,2%,97%)'],
  ['text on white', colors.getContrastColor('#ffffff'), 'black'],
  ['text on white by its name', colors.getContrastColor('white'), 'black'],
  ['text on light blue', colors.getContrastColor('#00B1E8'), 'black'],
  ['text on red', colors.getContrastColor('#c33c33'), 'white'],
  ['text on near black', colors.getContrastColor('#252728'), 'white'],
  ['text on middle grey', colors.getContrastColor('#8c8c8c'), 'black'],
  ['text on nothing', colors.getContrastColor(''), 'black'],
  ['near white is light', colors.isLightColor('#fdfdfd'), true],
  ['the notice colour is not', colors.isLightColor('#F1F8C7'), false],
  ['brighter', colors.adjustBrightness('#102030', 240), '#ffffff'],
  ['darker, without the leading character', colors.adjustBrightness('10ff30', -32), '00df10'],
]

// Compares by content, because one row yields an object.
test.each(cases)('%s', (_, result, expected) => expect(result).toEqual(expected))
