/** Whether a key belongs to a word that is being composed, as in Japanese. Safari has ended it before it tells of its Enter. */
export const isComposing = (event: KeyboardEvent) => event.isComposing || event.keyCode === 229
