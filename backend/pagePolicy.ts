import { createMiddleware } from 'hono/factory'
import { settingsFor } from '../app/shell/settings'

/** The style element that the emoji picker adds; changes with its version. */
const emojiPickerStyle = "'sha256-rg2BpwZ4T9EADaas/dlxn0KsISPDXXIabE9pnJ++3UQ='"

/** What the app's page may load: its own files and the hosts that the build settings name. */
function contentSecurityPolicy() {
  const { environment, page } = settingsFor(process.env.PROFILE ?? 'tellimora', 'browser', process.env.BACKEND)
  const hosts = page.contentSecurityHosts
  const backEnds = [environment.baseurl, environment.baseurlMessagesWebsocket].filter((url) => url !== 'same-origin')
  const rules = {
    'default-src': ["'none'"],
    'script-src': ["'self'", ...hosts.script],
    'style-src-elem': ["'self'", emojiPickerStyle, ...hosts.style],
    'style-src-attr': ["'unsafe-inline'"], // colours and sizes in rich text
    'font-src': ["'self'", 'data:', ...hosts.font],
    // Texts show outside pictures, and links open outside pages inside the app.
    'img-src': ["'self'", 'data:', 'blob:', 'https:', 'http:', ...backEnds],
    'media-src': ["'self'", 'blob:', ...backEnds],
    'connect-src': ["'self'", 'data:', 'blob:', ...backEnds, ...hosts.connect],
    'frame-src': ["'self'", 'blob:', 'https:', 'http:'],
    'worker-src': ["'self'", 'blob:'],
    'manifest-src': ["'self'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
    'frame-ancestors': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

/** Headers of the app's page and files. */
export function pageHeaders() {
  const policy = contentSecurityPolicy()
  return createMiddleware(async (c, next) => {
    await next()
    if (!c.res.headers.has('Content-Security-Policy')) c.header('Content-Security-Policy', policy)
    c.header('Referrer-Policy', 'same-origin')
    // Built files carry a hash of their content in their name; everything else is asked for anew.
    const lasting = c.res.ok && c.req.path.startsWith('/assets/')
    c.header('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
  })
}
