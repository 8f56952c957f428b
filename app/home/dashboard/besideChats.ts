/** From this width of the window on, in pixels, the chats stand beside the posts; `Dashboard.vue` has the columns. */
export const BESIDE_CHATS = 760
