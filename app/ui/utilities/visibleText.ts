/** Signs that take no room, or leave it empty: some count as letters. */
const INVISIBLE = /[\s\p{C}\p{Z}\p{Default_Ignorable_Code_Point}\u2800]/gu

/** What can be seen of a text. Nobody can be found or tapped by a name of blanks. */
export const visibleText = (text = '') => text.replace(INVISIBLE, '')

/** What was typed, without blanks around it: nothing when nothing of it can be seen. */
export const givenText = (text = '') => (visibleText(text) ? text.trim() : '')
