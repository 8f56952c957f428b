/** What the start page shows of the services that start after the first screen. */
export { ChannelCacheService } from '@/channel/data/ChannelCacheService'
export { default as ChannelEntity } from '@/channel/entry/ChannelEntity.vue'
export { default as DashboardPosts } from './posts/DashboardPosts.vue'
export { default as TodoBar } from './todos/TodoBar.vue'
