import { expect, test, vi } from 'vitest'
import { appEvents } from '@/shell/events'
import { BaseUrl } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { findMarks, removeEmbeddedPlaceholderImages, type EmbeddedType } from './imageMarks'
import { RichTextEditorService } from './RichTextEditorService'

const channel = 'embedded-type-channel'
const template = 'embedded-type-form-template'
const campaign = 'embedded-type-campaign-or-survey'
const channelUrl = `${BaseUrl.document}channel/C7/article/gallery/G1`
const templateUrl = `${BaseUrl.document}template/T3/gallery/G1`
const campaignUrl = `${BaseUrl.document}template/T3/form/F9/gallery/G1`

test.each<[type: EmbeddedType, html: string, stored: string, ids?: string[]]>([
  [channel, `<p><img src="${channelUrl}"></p>`, '<p>{###-galleryId-G1 channelId-C7-###}</p>', ['G1']],
  [channel, `<img class="a" src="${channelUrl}/public">`, '{###-galleryId-G1 channelId-C7 class="a" -###}', ['G1']],
  [
    channel,
    `<img alt="x" src="${channelUrl}?X-AUTH-TOKEN=S" style="width:50%" class="a b">`,
    '{###-galleryId-G1 channelId-C7 class="a b" style="width:50%"-###}',
    ['G1'],
  ],
  [
    channel,
    `<img src="${channelUrl}"> <img src="${channelUrl}">`,
    '{###-galleryId-G1 channelId-C7-###} {###-galleryId-G1 channelId-C7-###}',
    ['G1', 'G1'],
  ],
  [template, `<img src="${templateUrl}">`, '{###-galleryId-G1 templateId-T3-###}', ['G1']],
  [campaign, `<img src="${campaignUrl}">`, '{###-galleryId-G1 templateId-T3 formId-F9-###}', ['G1']],
  [campaign, `<img src="${templateUrl}">`, '{###-galleryId-G1 templateId-T3-###}', ['G1']],
  // Pictures of other owners stay, but without what signs in.
  [template, `<img src="${campaignUrl}?X-AUTH-TOKEN=S&amp;X-OS=WEB">`, `<img src="${campaignUrl}">`, []],
  [template, `<img src="${channelUrl}">`, `<img src="${channelUrl}">`, []],
  [channel, '', '', []],
])('%s: %s is stored as %s', (type, html, htmlWithPlaceholder, embeddedGalleryIds) => {
  const stored = RichTextEditorService.replaceImageWithPlaceholder(html, type)
  expect(stored).toEqual({ htmlWithPlaceholder, embeddedGalleryIds })
})

test.each([
  ['{###-galleryId-G1 channelId-C7-###}', true],
  ['{###-galleryId-G1 channelId-C7 class="a"   -###}', true],
  ['{###-galleryId-G1 channelId-C7 style="b"-###}', true],
  ['{###-galleryId-G1 channelId-C7  class="a"-###}', false],
  ['{###-galleryId-G1 channelId-C7 style="b" class="a"-###}', false],
  ['{###-galleryId-G1 channelId-C7 class="a" alt="b"-###}', false],
  ['{###-galleryId-G1 templateId-C7-###}', false],
  ['{###-galleryId-../x channelId-C7-###}', false],
])('%s is a mark: %s', (text, isMark) => {
  expect(findMarks(text, channel, false)).toHaveLength(isMark ? 1 : 0)
})

test('marks become pictures that load by themselves, and only those of their type', () => {
  vi.spyOn(UserService, 'getToken').mockReturnValue('SECRET')
  const html = '<p>a{###-galleryId-G1 channelId-C7 class="x"-###}b{###-galleryId-G2 templateId-T3-###}</p>'
  const shown = RichTextEditorService.replacePlaceholderWithImageAndToken(html, channel)
  expect(shown).toMatch(
    /^<p>a<img class="x" style="" src="[^"]+G1\?[^"]*SECRET[^"]*">b\{###-galleryId-G2 templateId-T3-###\}<\/p>$/,
  )
  expect(RichTextEditorService.replaceImageWithPlaceholder(shown, channel).htmlWithPlaceholder).toBe(
    html.replace('"x"', '"x" '),
  )
  // Visitors have no address for the pictures of campaigns.
  const url = (type: string, text: string) => findMarks(text, type, true)[0]!.url
  expect(url(template, '{###-galleryId-G1 templateId-T3-###}')).toBe(`${templateUrl}/public`)
  expect(url(campaign, '{###-galleryId-G1 templateId-T3 formId-F9-###}')).toBe(campaignUrl)
})

test('teasers have no pictures, but know the first', () => {
  const html = 'a{###-galleryId-G1 channelId-C7-###}b{###-galleryId-G2 channelId-C7-###}'
  expect(removeEmbeddedPlaceholderImages(html)).toEqual({
    htmlWithoutImagePlaceholder: 'ab',
    firstEmbeddedDocumentImageUrl: channelUrl,
  })
})

test('a control that was pressed by key is no click outside', () => {
  const left = vi.fn<() => void>()
  const stop = appEvents.on('area-outside-editor-clicked', left)
  RichTextEditorService.areaOutsideEditorClicked(new KeyboardEvent('keydown', { key: 'Enter' }))
  expect(left).not.toHaveBeenCalled()
  RichTextEditorService.areaOutsideEditorClicked(new MouseEvent('click'))
  RichTextEditorService.areaOutsideEditorClicked()
  expect(left).toHaveBeenCalledTimes(2)
  stop()
})
