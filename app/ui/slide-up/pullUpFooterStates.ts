/** How far a slide-up panel is open. */
export const PullUpFooterState = {
  /** Only its default height shows. */
  COLLAPSED: 'COLLAPSED',
  /** Only its handle shows. */
  MINIMIZED: 'MINIMIZED',
  EXPANDED: 'EXPANDED',
  /** The default height, for something that has just been chosen: a panel that the user has put away stays so. */
  EXPANDED_MEDIUM: 'EXPANDED_MEDIUM',
} as const
export type PullUpFooterState = keyof typeof PullUpFooterState

export interface PullUpFooterSettings {
  initialState: 'COLLAPSED' | 'MINIMIZED'
  /** What a tap does. */
  defaultBehavior: 'HIDE' | 'EXPAND'
  isDateSelected?: boolean
}

export function stateAfterTap(
  state: PullUpFooterState,
  { initialState, defaultBehavior, isDateSelected }: PullUpFooterSettings,
): PullUpFooterState {
  if (state === 'EXPANDED') return initialState
  if (defaultBehavior === 'EXPAND') return 'EXPANDED'
  if (state !== 'MINIMIZED') return 'MINIMIZED'
  return isDateSelected ? 'EXPANDED_MEDIUM' : 'COLLAPSED'
}
