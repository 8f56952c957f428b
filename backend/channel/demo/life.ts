/*
 * Keeps a demo channel lively by letting sample users comment on and like its newest published
 * post, one step a minute. A counter held for each started tenant decides who acts and how.
 */
import type { Id } from '@/shell/records'
import { everyMinute } from '../../frame/duties'
import { changedByItself } from '../../frame/unattended'
import type { Tenant } from '../../frame/tenant'
import { channelsOf } from '../channels'
import { newestFirst, postsOfChannel } from '../posts'
import { addComment, setLike } from '../reactions'

const remarks: [by: Id, text: string][] = [
  ['u5', 'Gute Nachricht, danke!'],
  ['u2', 'Das gebe ich gleich an die Schicht weiter.'],
  ['u1', 'Schön zu lesen. Weiter so!'],
]

/** With the setting DEMO_LIVE somebody comments on the newest post every other minute, and likes it in between. */
export function startReading(tenant: Tenant) {
  if (!process.env.DEMO_LIVE) return
  let turn = 0
  everyMinute(tenant, () => {
    const channel = channelsOf(tenant).get('c1')
    const [post] = postsOfChannel(tenant, 'c1')
      .filter(({ published }) => published)
      .sort(newestFirst)
    // The turn doesn't advance here, so the sequence waits until there is a post.
    if (!channel || !post) return
    // Turns 0 and 1 belong to u5, 2 and 3 to u2, 4 and 5 to u1, and 6 begins again with u5.
    const [authorUserId, words] = remarks[Math.floor(turn / 2) % remarks.length]!
    // Even turns comment, odd ones flip the like: u5 likes at turn 1 and takes it back at turn 7
    // if the post is still the newest.
    if (turn++ % 2) setLike(tenant, channel, post, authorUserId, !post.likes.has(authorUserId))
    else addComment(tenant, channel, post, { authorUserId, text: `<p>${words}</p>`, documentEmbeddedGalleryIds: [] })
    changedByItself.tell(tenant)
  })
}
