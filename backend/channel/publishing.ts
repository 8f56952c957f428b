import type { Channel } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import { dropPicture } from '../document/ownPictures'
import { noteAct } from '../frame/acts'
import { everyMinute } from '../frame/duties'
import { LargeMap } from '../frame/store/large'
import { now, touch, type Tenant } from '../frame/tenant'
import { changedByItself, eachAlone } from '../frame/unattended'
import { momentOf, usualZone } from '../frame/wallClock'
import { withdrawBadge } from '../notification/badges'
import { channelsOf } from './channels'
import { dropUnused, filesOf } from './files'
import { tellAbout } from './news'
import { keepsOrder, orderOf, postsOf, postsOfChannel, type Post } from './posts'

/** In milliseconds: until then a post that was withdrawn was corrected; later it is another one, such as a weekly menu. */
const HALF_A_WEEK = 302_400_000

/** Where posts have an order, those that are out are numbered from 1; withdrawn ones keep their places in between. */
export function renumber(tenant: Tenant, channel: Channel) {
  if (!keepsOrder(channel)) return
  let position = 0
  for (const post of postsOfChannel(tenant, channel.id).sort(orderOf(channel))) {
    if (!post.publishedAt) continue
    position = post.published ? Math.floor(position) + 1 : position + 0.001
    if (post.position !== position && post.published) touch(post)
    post.position = position
  }
}

/** Brings a post out now, or at its date if that lies ahead. */
export function publish(tenant: Tenant, post: Post, by: Id) {
  if (post.published) return
  const start = post.publishedScheduledStart
  if (start && momentOf(tenant, start, post.publishTimezone) > now()) {
    post.scheduledEnabled = true
    post.publishTimezone ??= usualZone(tenant) // it can be another one by then
    touch(post)
  } else bringOut(tenant, post, by)
}

function bringOut(tenant: Tenant, post: Post, by: Id) {
  const channel = channelsOf(tenant).get(post.channelId)!
  const publishedAt = new Date(now()).toISOString()
  if (!post.publishedAt) noteAct(tenant, undefined, 'articlePublishedCount') // else it was withdrawn for a while
  if (!post.publishedAt && keepsOrder(channel)) post.position = Infinity // the end, until they are numbered
  const isCorrected = Date.parse(post.publishedAt ?? '') > now() - HALF_A_WEEK
  Object.assign(post, { published: true, publishedAt, scheduledEnabled: false })
  if (!isCorrected) post.readers = new LargeMap()
  delete post.publishedScheduledStart
  touch(post)
  renumber(tenant, channel)
  tellAbout(tenant, channel, post, 'articleNew', post.id, by)
}

/** Makes a post a draft again, or ends its wait. */
export function withdraw(tenant: Tenant, post: Post) {
  post.published = false
  post.scheduledEnabled = false
  touch(post)
  renumber(tenant, channelsOf(tenant).get(post.channelId)!)
  withdrawBadge(tenant, 'channel', post.channelId, post.id)
}

export function deletePost(tenant: Tenant, post: Post) {
  const files = filesOf(post)
  withdraw(tenant, post)
  const rest: Partial<Post> = { deleted: true, languages: {}, comments: new LargeMap(), accentuateEnabled: false }
  Object.assign(post, rest)
  dropUnused(tenant, post.channelId, files)
  dropPicture(tenant, `post ${post.id}`)
}

/** Does what falls due: posts come out and go, highlights end. */
export const keepSchedules = (tenant: Tenant) =>
  everyMinute(tenant, () => {
    eachAlone(postsOf(tenant).values(), (post) => {
      const { publishedScheduledStart: start, publishedScheduledEnd: end, accentuateScheduledEnd: highlightEnd } = post
      const isDue = (date: typeof start) => date !== undefined && momentOf(tenant, date, post.publishTimezone) <= now()
      if (post.scheduledEnabled && isDue(start)) bringOut(tenant, post, post.authorUserId)
      if (post.published && isDue(end)) {
        delete post.publishedScheduledEnd
        withdraw(tenant, post)
        changedByItself.tell(tenant)
      }
      if (post.accentuateEnabled && isDue(highlightEnd)) {
        post.accentuateEnabled = false
        delete post.accentuateScheduledEnd
        touch(post)
        changedByItself.tell(tenant)
      }
    })
  })
