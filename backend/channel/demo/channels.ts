/*
 * Fills organisations with sample channels: four with posts and files, one with a single post, or
 * one without posts. All of them come from the channel function, which lays the given differences
 * over common defaults. Records are stored per tenant, so the same id, such as c1, can stand in
 * several organisations without clashing.
 */
import type { Channel } from '@/channel/data/Channel'
import type { Multilingual } from '@/shell/records'
import type { DemoOptions } from '../../frame/demoOptions'
import { isoMoment } from '../../frame/moments'
import { people } from '../../frame/people'
import { now, type Tenant } from '../../frame/tenant'
import { channelsOf, setFavorite } from '../channels'
import { olderNews } from './olderNews'
import { otherPosts } from './otherPosts'
import { addPostFiles } from './postFiles'
import { addMorePosts, addPosts, text } from './posts'
import { newsPosts } from './newsPosts'

/**
 * The position also makes the id, so position 3 gives c3, the key by which posts are assigned. The
 * differences are spread last and replace whole fields: a readerRestriction of ug2 takes the place
 * of ug4 and isn't added to it.
 */
const channel = (
  position: number,
  names: Multilingual,
  descriptions: Multilingual,
  more: Partial<Channel>,
): Channel => ({
  id: `c${position}`,
  names,
  descriptions,
  options: { color: '-1' },
  position,
  favorite: false,
  lastModified: isoMoment('90 09:00'),
  articleCreateForEveryoneEnabled: false,
  staticContentEnabled: false,
  articleNotificationTypes: ['PUSH'],
  articleCommentAllowed: true,
  articleReactionAllowed: true,
  articleShowAuthorEnabled: true,
  readerRestriction: people('ug4'),
  authorRestriction: people(),
  ownerRestriction: people('u1'),
  ...more,
})

/**
 * A function rather than a constant, so that each call builds new records. Calls change channels
 * in place, for instance by pushing to the owners' list, and shared records would carry that into
 * another tenant. The settings show different rights: by mayWrite, a reader who is no author can
 * write in c2 but not in c1.
 */
const channels = (): Channel[] => [
  channel(
    1,
    { de: 'Neuigkeiten', en: 'News' },
    { de: 'Was im Hafen und in den Büros geschieht.', en: 'What goes on at the port and in the offices.' },
    { options: { color: '0' }, authorRestriction: people('u2', 'u3') },
  ),
  channel(
    2,
    { de: 'Schwarzes Brett', en: 'Pinboard' },
    { de: 'Suchen, finden, verabreden: Hier schreiben alle.', en: 'Looking, finding, meeting: everybody writes here.' },
    { options: { color: '5' }, articleCreateForEveryoneEnabled: true, articleNotificationTypes: [] },
  ),
  channel(
    3,
    { de: 'Handbuch', en: 'Handbook' },
    { de: 'Bleibt gültig, bis etwas Neues dasteht.', en: 'Holds until something new stands here.' },
    {
      options: { color: '2' },
      staticContentEnabled: true,
      articleNotificationTypes: [],
      articleShowAuthorEnabled: false,
      readerRestriction: people('ug2'),
    },
  ),
  channel(
    4,
    { de: 'Presse', en: 'Press' },
    { de: 'Mitteilungen für die Öffentlichkeit.', en: 'Statements for the public.' },
    { articleCommentAllowed: false, articleShowAuthorEnabled: false },
  ),
]

export function addChannels(tenant: Tenant, { posts = 0 }: DemoOptions) {
  for (const each of channels()) channelsOf(tenant).set(each.id, each)
  // Favourites are kept apart from the channels. The record of c1 still says false, and channelFor
  // turns it to true for u4 alone.
  setFavorite(tenant, 'u4', 'c1', true)
  addPostFiles(tenant)
  // Each key is the id of a channel set above. The lists of otherPosts are spread last, so a c1
  // among them would replace the news instead of joining it.
  for (const [channelId, own] of Object.entries({ c1: [...newsPosts(), ...olderNews()], ...otherPosts() }))
    addPosts(tenant, channelId, own)
  addMorePosts(tenant, posts)
}

/** The one channel of the second organisation. */
export function addHafenwerkChannel(tenant: Tenant) {
  // The owner stays u1 by default, who also writes the post below, and u4 is the one reader named.
  const names = { de: 'Werkstattblatt', en: 'Workshop news' }
  channelsOf(tenant).set('c1', channel(1, names, {}, { options: { color: '0' }, readerRestriction: people('u4') }))
  const texts = { de: text('Neue Drehbank', 'Sie steht seit heute in Halle 3. Einweisung bei Mara.') }
  addPosts(tenant, 'c1', [{ id: 'c1a1', when: '2 10:00', by: 'u1', texts }])
}

/** The one channel of an organisation that begins empty. */
export function addOwnChannel(tenant: Tenant) {
  // The date is taken from the clock here, since the default is a fixed moment meant for the
  // sample channels.
  const more = {
    options: { color: '0' },
    readerRestriction: people('ug1'),
    lastModified: new Date(now()).toISOString(),
  }
  channelsOf(tenant).set('c1', channel(1, { de: 'Neuigkeiten', en: 'News' }, {}, more))
}
