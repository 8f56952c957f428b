import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import { inLanguage } from '@/channel/data/channelRules'
import { byName } from '@/content/byName'

/** The channels that have public posts, by their names; those without one in the app's languages are left out. */
export function publicChannels(articles: ArticleWrapper[]) {
  const names = new Map(articles.map(({ article }) => [article.channelId, inLanguage(article.channelNames)]))
  const channels = [...names].flatMap(([id, name]) => (name ? [{ id, name }] : []))
  return byName(channels, ({ name }) => name)
}
