/*
 * Builds a channel and a post in memory and opens them in the usual article dialog, so that
 * administrators see a background colour in use. The channel is made first, as both its wrapper
 * and the post need it.
 */
import { reactive } from 'vue'
import type { Channel } from '@/channel/data/Channel'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { newPost } from '@/channel/edit/postForm'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/** Shows a post of a channel that has one of the colours, as they are at the moment. */
export async function showExampleArticle(index: number, tenant: TenantProperties) {
  const text = (name: KeyUnder<'appconfiguration-design.label.dummy-article'>) =>
    t(`appconfiguration-design.label.dummy-article.${name}`)
  const language = ZvLanguageService.getLanguage()
  // Only these fields are filled, hence the cast. The color option is the index as text, so 0
  // becomes "0".
  const channel = {
    id: 'dummy',
    names: { [language]: text('name') },
    options: { color: String(index) },
    articleNotificationTypes: [],
  } as Partial<Channel> as Channel
  const channelWrapper = ChannelCacheService.initChannelForAppAdminRealm(channel)
  // Takes the tenant that was passed in, so colours that are not saved yet can be shown.
  ChannelCacheService.initChannelColor(channelWrapper, tenant)
  const contentText = `<p>${text('text')}</p>`
  // These fields must come after the spread, or the defaults of a new post would win.
  const post = {
    ...newPost(channel),
    id: 'dummy',
    showAuthorEnabled: false,
    commentAllowed: false,
    reactionAllowed: false,
  }
  const languages = { [language]: { heading: '', subHeading: '', teaserText: '', contentText } }
  const dialog = ZvModalService.showChannelArticle({
    channelWrapper,
    articleWrapper: reactive({ article: { ...post, languages }, languagesArticleDocuments: {} }),
    showChannelNameInHeader: true,
    isPreview: true,
  })
  await openDialog(dialog)
}
