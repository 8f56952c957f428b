import { Dark } from 'quasar'
import type { ChannelWrapper } from '../ChannelWrapper'

const mixed = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, var(--zv-surface-raised))`

/** The quiet background in a channel's colour on which any text is readable; for visitors it is the organisation's. */
export function channelTint(wrapper?: ChannelWrapper) {
  const { backgroundColor = 'var(--zvPrimaryColor)', backgroundColorLight, brightBackgroundColorLight } = wrapper ?? {}
  if (backgroundColor === 'white') return 'var(--zv-surface-raised)'
  if (!Dark.isActive && brightBackgroundColorLight && backgroundColorLight) return backgroundColorLight
  return mixed(backgroundColor, 9)
}
