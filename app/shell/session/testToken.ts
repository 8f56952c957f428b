import { ZvBase64UrlService } from './ZvBase64UrlService'

/** For tests: a sign-in token as the back end makes it. */
export function authToken(user: { id?: string; roles?: string[]; permissions?: string[] }) {
  const payload = { user: JSON.stringify({ alias: 'Jörg ✓', ...user }) }
  return `header.${ZvBase64UrlService.encode(JSON.stringify(payload))}.signature`
}
