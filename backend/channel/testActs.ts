/*
 * Describes requests as plain data, without sending them; a post takes two, the second built by
 * `next` from the answer to the first.
 */
import { textOf, type Sent } from '../frame/call'

type Call = { method: string; path: string; body?: unknown }

/** What tests let another user do in channels. */
export const channelActs = {
  /** Writes a post and publishes it. */
  post({ channelId, heading, content }: Sent) {
    const path = `content/v1/channel/${textOf(channelId)}/article`
    // Both languages get the same heading and text.
    const languages = Object.fromEntries(['de', 'en'].map((language) => [language, { heading, contentText: content }]))
    // The id is known only once the post is created, so this has to be a function.
    const next = ({ id }: Sent): Call => ({
      method: 'PUT',
      path: `${path}/${textOf(id)}/publish`,
      body: { enabled: true },
    })
    return { method: 'POST', path, body: { languages }, next }
  },
  comment: ({ userId, channelId, articleId, content }: Sent) => ({
    method: 'POST',
    path: `content/v1/channel/${textOf(channelId)}/article/${textOf(articleId)}/comment`,
    body: { userId, text: content },
  }),
}
