/*
 * Mounts the settings of a post and compares the labels of the switches with what the kind of
 * channel and the state of the post allow. The editor is a small stand-alone object, so no backend
 * is needed.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Channel } from '../data/Channel'
import { newPost, noTexts } from './postForm'
import PostSettings from './PostSettings.vue'

// The labels are compared in English, so the language must be set before anything is mounted.
await ZvLanguageService.setLanguage('en')
const ways = ['Send push notification', 'Send email notification']
const others = ['Show author', 'Allow comments', 'Allow reactions']
const channel = {
  id: 'c1',
  articleNotificationTypes: ['PUSH'],
  articleShowAuthorEnabled: true,
  articleCommentAllowed: true,
  articleReactionAllowed: true,
} as Channel

// Static content lacks the highlight, and a published post lacks both ways of notifying.
test.each([
  ['news_channel', false, [...ways, 'Highlight on the start page', 'Mark as important', ...others]],
  ['static_content', false, [...ways, 'Mark as important', ...others]],
  // Nobody is told again.
  ['channel_for_everyone', true, ['Highlight on the start page', 'Mark as important', ...others]],
])('a post in a %s, published: %s, offers only what has an effect there', (channelType, published, expected) => {
  const post = { ...newPost(channel), published }
  const channelWrapper = { channelType, isCurrentUserChannelOwner: true }
  const editor = reactive({ post, channelWrapper, texts: noTexts() }) as never
  const settings = mount(PostSettings, { props: { editor }, global: { plugins: [Quasar] } })
  // Compares the whole list in order, so a switch that is missing, added or moved fails the test.
  expect(settings.findAll('[role=switch]').map((element) => element.text())).toEqual(expected)
})
