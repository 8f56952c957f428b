/** Sends reports to the address of the build's settings; without one they only stand in the browser's console. */
import { BASE_CONFIG, Config } from './config'

type Level = 'info' | 'warning' | 'error'

/** Addresses of pictures and of the chat socket carry the token as a value, those of searches whom somebody looks for. */
const SECRET_IN_ADDRESS =
  /(X-AUTH-TOKEN=|[?&](?:alias|custom\d+|firstname|lastname|mobilePhoneNumber|text|username|value)=)[^&\s"]+/gi

const context: { tags: Record<string, string>; extra: Record<string, string>; user?: { id: string } } = {
  tags: {},
  extra: {},
}

export const setTags = (tags: Record<string, string>) => void Object.assign(context.tags, tags)
export const setExtra = (name: string, value: string) => void (context.extra[name] = value)
export const setUser = (user: { id: string }) => void (context.user = user)

export function captureMessage(message: string, level: Level) {
  if (!Config.errorReportingInitialized) return
  message = message.replace(SECRET_IN_ADDRESS, '$1<removed>')
  console[level === 'warning' ? 'warn' : level](message)
  const url = BASE_CONFIG.settings.errorReportingUrl
  if (!url) return
  const body = JSON.stringify({ message, level, ...context, time: new Date().toISOString() })
  // A report that doesn't arrive must not cause another one.
  fetch(url, { method: 'POST', body, keepalive: true }).catch(() => undefined)
}

export const captureException = (error: Error) => captureMessage(error.stack ?? error.message, 'error')
