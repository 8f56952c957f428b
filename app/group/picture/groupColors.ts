import { ColorService } from '@/tenant/ColorService'
import { calmColor } from '@/user/avatar/initials'

/** A group's colour with a readable one for what stands on it; without one a colour that belongs to its name. */
export function groupColors(color: string | undefined, name = '') {
  if (!color) return { background: calmColor(name), color: '#fff' }
  if (color === 'white') return { background: 'var(--zv-primary-soft)', color: 'var(--zv-primary-text)' }
  // A variable stands for the organisation's main colour.
  const isMain = color.startsWith('var(')
  return { background: color, color: isMain ? 'var(--zv-on-primary)' : ColorService.getContrastColor(color) }
}
