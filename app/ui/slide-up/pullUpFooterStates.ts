/** How far a slide-up panel is open. */
export type PullUpFooterState =
  | 'COLLAPSED'
  /** Only its handle shows. */
  | 'MINIMIZED'
  /** As "COLLAPSED", for something that has just been chosen: a panel that the user has put away stays so. */
  | 'EXPANDED_MEDIUM'
