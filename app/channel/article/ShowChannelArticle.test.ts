/*
 * Mounts the opened post, and separately its footer and its text, and checks what different users
 * see and may press. The post is built by hand with the few fields that the components need, and
 * the parameters decide between preview, visitor and member. One spy on the HTTP client serves the
 * whole file and is cleared before every test, so a test can claim that nothing was sent. The
 * tests share one router and its history, which is why each mounted component is unmounted at the
 * end.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { http } from '@/shell/http/http'
import { router } from '@/shell/router'
import { ChannelCacheService } from '../data/ChannelCacheService'
import ArticleFooter from './ArticleFooter.vue'
import ArticleText from './ArticleText.vue'
import ShowChannelArticle from './ShowChannelArticle.vue'

// Labels are compared as English words further down, so the language must be loaded before
// anything is mounted.
await ZvLanguageService.setLanguage('en')
const request = vi.spyOn(http, 'request')
// Clearing forgets the recorded calls but leaves the spy in place.
beforeEach(() => void request.mockClear())
router.addRoute({ path: '/', component: {} })

/**
 * Waits for pending promises after mounting, so that the checks see the dialog settled. Parameters
 * given by a test are spread last and win over the common ones.
 */
async function open(parameters: object) {
  const articleWrapper = {
    article: { id: 'a', channelId: 'c', languages: { en: { contentText: '<p>Words</p>' } }, commentAllowed: true },
    languagesArticleDocuments: {},
  }
  const props = { parameters: { articleWrapper, ...parameters }, closeModal: () => undefined }
  const dialog = mount(ShowChannelArticle, { props: props as never, global: { plugins: [Quasar] } })
  await flushPromises()
  return dialog
}
/**
 * A button counts by its aria-label first, since icon buttons have no text of their own.
 */
const buttons = (dialog: Awaited<ReturnType<typeof open>>) =>
  dialog.findAll('button').map((button) => button.attributes('aria-label') ?? button.text())

test('a preview shows a text that is hardly begun, and tells the server nothing', async () => {
  const dialog = await open({ isPreview: true })
  // The exact match also proves that no title, author or date is shown: the mark "Preview" is
  // followed directly by the text.
  expect(dialog.text()).toBe('PreviewWords')
  expect(buttons(dialog)).toEqual(['Close'])
  expect(router.options.history.location).not.toContain('articleId')
  expect(request).not.toHaveBeenCalled()
  dialog.unmount()
})

test('a post that is opened without its channel finds it', async () => {
  // No channel is handed over in the parameters, so the name in the heading can only come from
  // this lookup.
  const find = vi.spyOn(ChannelCacheService, 'getChannelWrapper').mockReturnValue({ name: 'Canteen' } as never)
  const dialog = await open({ isPreview: true, showChannelNameInHeader: true })
  expect(dialog.find('h1').text()).toBe('Canteen')
  dialog.unmount()
  find.mockRestore()
})

test('a visitor reads, and can only pass the post on', async () => {
  const dialog = await open({ showForPublicArea: true })
  expect(buttons(dialog)).toEqual(['Close', 'Menu'])
  expect(request).not.toHaveBeenCalled()
  expect(router.options.history.location).toContain('articleId=a')
  dialog.unmount()
  // Closing takes the post out of the address again, so that it no longer links to a dialog that
  // is gone.
  expect(router.options.history.location).not.toContain('articleId')
})

test.each([
  ['a draft', false],
  ['a published post', true],
])('under %s the note on who will see a comment', (_what, published) => {
  const article = { id: 'a', channelId: 'c', commentAllowed: true, published }
  const props = { channelWrapper: { channel: { id: 'c' } }, articleWrapper: { article }, showsComposer: true }
  // Child components are stubbed by the shallow mount and are found by name only; what they draw
  // plays no part here.
  const footer = mount(ArticleFooter, { props: props as never, global: { plugins: [Quasar] }, shallow: true })
  expect(footer.findComponent({ name: 'MessageComposer' }).exists()).toBe(true)
  expect(footer.findComponent({ name: 'MessageLine' }).exists()).toBe(!published)
  footer.unmount()
})

test.each([
  ['an owner', { isCurrentUserChannelOwner: true }, true],
  ['an author', { isCurrentUserChannelAuthor: true }, true],
  ['a reader', {}, false],
])('the menu of a video, for %s', (_who, channelWrapper, hasMenu) => {
  const video = { galleryId: 'v', category: 'video', filenameWithoutExtension: 'Launch', streamingDocumentUrl: '/v' }
  const articleWrapper = { article: { languages: {} }, languagesArticleDocuments: { en: [video] } }
  const text = mount(ArticleText, { props: { channelWrapper, articleWrapper } as never, global: { plugins: [Quasar] } })
  expect(text.find('video').exists()).toBe(true)
  // The label holds the file's name without its extension, which tells the menus of several videos
  // apart.
  expect(text.find('[aria-label="Menu: Launch"]').exists()).toBe(hasMenu)
  text.unmount()
})
