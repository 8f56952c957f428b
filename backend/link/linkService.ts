/*
 * Answers the calls for a tenant's links, with recordCalls doing the general work and the
 * functions here adding what is special to links. On the way in, addresses are checked and
 * shortened by the caller's origin; on the way out they are completed by the origin of that call.
 * So stored links to own pages don't depend on the name by which the server is reached.
 */
import { Hono } from 'hono'
import type { QuickLink } from '@/link/data/Link'
import type { Multilingual } from '@/shell/records'
import { isWebAddress } from '@/ui/open-url/isWebAddress'
import { refuse, textOf, type CallEnv } from '../frame/call'
import { neededNames, recordCalls } from '../content/recordCalls'
import { orderCall } from '../frame/edits'
import { addRights } from '../frame/rights'
import { full, originOf, short } from '../frame/ownAddress'
import type { Tenant } from '../frame/tenant'

const systems = { IOS: 'iosOnly', ANDROID: 'androidOnly', WEB: 'webOnly', LOCAL_DEV: 'webOnly' } as const

const eachAddress = (urls: Multilingual, change: (url: string) => string): Multilingual =>
  Object.fromEntries(Object.entries(urls).map(([language, url]) => [language, change(url)]))

const { calls, recordsOf } = recordCalls<QuickLink>({
  kind: 'links',
  prefix: 'l',
  // One address that fails isWebAddress refuses the whole record. A position that is missing, 0 or
  // no number keeps the earlier one, or becomes 1 for a new link.
  read(body, before, _roles, call) {
    const urls = neededNames(body.urls)
    if (!Object.values(urls).every(isWebAddress)) refuse(400, 'no web address')
    const image = textOf(body.imageBase64)
    return {
      urls: eachAddress(urls, (url) => short(originOf(call), url)),
      imageBase64: image.startsWith('data:image/') ? image : '',
      embedded: body.embedded === true,
      position: Number(body.position) || before?.position || 1,
      iosOnly: body.iosOnly === true || undefined,
      androidOnly: body.androidOnly === true || undefined,
      webOnly: body.webOnly === true || undefined,
    }
  },
  /** Completes the addresses of this server's own pages, which are stored without its name. */
  complete: (_tenant, link, _user, call) => ({
    ...link,
    urls: eachAddress(link.urls, (url) => full(originOf(call), url)!),
  }),
  // A link with iosOnly is there for "IOS" but not for "ANDROID"; with two flags it is there for
  // both systems. A missing or unknown header finds no flag, so such callers get the links without
  // any.
  isFor(link, call) {
    const system = systems[call.req.header('X-OS') as keyof typeof systems]
    return Boolean(link[system]) || !(link.iosOnly || link.androidOnly || link.webOnly)
  },
})

export const linksOf = recordsOf

export const linkService = new Hono<CallEnv>()
  .put(
    '/link/order',
    orderCall('linkOrders', 'linkId', (tenant, id) => linksOf(tenant).get(id)),
  )
  .route('/link', calls)

export const startLinks = (tenant: Tenant) => addRights(tenant, [undefined, undefined, 'LV'], linksOf(tenant))
