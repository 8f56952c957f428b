import { t, type KeyUnder } from '@/shell/languages/texts'
import { ColorService } from '@/tenant/ColorService'
import type { SchemeColor } from './schemeColors'

/** Where each colour ends on the colour wheel, in degrees. */
const HUES: [end: number, name: KeyUnder<'common.color'>][] = [
  [12, 'red'],
  [45, 'orange'],
  [70, 'yellow'],
  [165, 'green'],
  [195, 'turquoise'],
  [250, 'blue'],
  [295, 'purple'],
  [345, 'pink'],
  [360, 'red'],
]

/** What people call this colour, for those who don't see it. */
export function colorName({ color = '' }: SchemeColor) {
  const { h, s, l } = ColorService.hexToHslObject(color)
  if (color === 'white' || l > 95) return t('common.color.white')
  if (l < 10) return t('common.color.black')
  if (s < 12) return t('common.color.grey')
  const name = HUES.find(([end]) => h < end)![1]
  return t(`common.color.${name === 'orange' && l < 35 ? 'brown' : name}`)
}
