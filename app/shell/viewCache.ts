import { nextTick, ref } from 'vue'

/** Views that may not be kept; `ChildViews` reads it. */
export const forgottenViews = ref<RegExp>()

/** Destroys every kept view but those on screen, so that the next visit builds them anew. */
export async function clearViewCache() {
  await nextTick() // a view that is about to show would never hear that it is shown
  forgottenViews.value = /./
  await nextTick()
  forgottenViews.value = undefined
}
