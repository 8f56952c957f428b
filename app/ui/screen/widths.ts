/** The widest phone and the widest tablet, in CSS pixels. They follow the window, not the kind of device. */
export const PHONE_WIDTH = 530
export const TABLET_WIDTH = 768

/** Windows are as low at high zoom, and on phones with the keyboard open. */
export const LOW_HEIGHT = 300

/** The names of these sizes in style sheets, as in `@media (--phone)`. */
export const mediaWidths: Record<string, string> = {
  '(--phone)': `(max-width: ${PHONE_WIDTH}px)`,
  '(--from-tablet)': `(min-width: ${PHONE_WIDTH + 1}px)`,
  '(--up-to-tablet)': `(max-width: ${TABLET_WIDTH}px)`,
  '(--low)': `(max-height: ${LOW_HEIGHT}px)`,
  '(--desktop)': `(min-width: ${TABLET_WIDTH + 1}px)`,
}
