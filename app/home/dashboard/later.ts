/** What the start page shows of the services that start after the first screen. */
export { default as CreatePostButton } from '@/channel/CreatePostButton.vue'
export { default as DashboardPosts } from './posts/DashboardPosts.vue'
export { default as LineNote } from './LineNote.vue'
export { default as TodoBar } from './todos/TodoBar.vue'
