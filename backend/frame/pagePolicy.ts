import { createMiddleware } from 'hono/factory'
import { contentSecurityPolicy } from '@/shell/contentSecurityPolicy'
import { settingsFor } from '@/shell/settings'

/** What runs inside a page follows the page's own rules. */
const isPart = (path: string) => /\.(js|css)$/.test(path)

/** Headers of the app's page and files. */
export function pageHeaders() {
  const settings = settingsFor(process.env.PROFILE || 'tellimora', 'browser', process.env.BACKEND)
  // The page brings its policy along, but only a header can say who may frame it.
  const policy = `${contentSecurityPolicy(settings, 'browser')}; frame-ancestors 'self'`
  return createMiddleware(async (c, next) => {
    await next()
    if (!isPart(c.req.path)) {
      if (!c.res.headers.has('Content-Security-Policy')) c.header('Content-Security-Policy', policy)
      c.header('Referrer-Policy', 'same-origin')
    }
    // Built files carry a hash of their content in their name, the logo its version; everything else is asked for anew.
    const lasting = c.res.ok && (c.req.path.startsWith('/assets/') || Boolean(c.req.query('cache')))
    c.header('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
  })
}
