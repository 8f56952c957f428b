/** A picture in a text that can't be loaded only leaves its name. */
export function hideBroken({ target }: Event) {
  if (target instanceof HTMLImageElement && target.closest('.zv-user-text')) target.replaceWith(target.alt)
}
