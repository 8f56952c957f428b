/** The first entry of a list that is in sight, and how far below the box's edge it begins. */
export interface Mark {
  entry: Element
  /** An entry that has moved within its list, as a chat with a new message does, has another one behind it. */
  next: Element | null
  below: number
  /** How far the box was scrolled. */
  scrolled: number
}

/** What is being read in each box that scrolls, as it was before a phone was turned. */
export const marks = new WeakMap<Element, Mark | undefined>()
