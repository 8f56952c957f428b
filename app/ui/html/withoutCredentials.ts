import { ENV } from '@/shell/config'

const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/**
 * Addresses that elements load directly carry the sign-in in their query. Nobody else may ever get one with a text, so
 * addresses of our back end lose their query, wherever in a markup they stand.
 */
export function withoutCredentials(html: string) {
  if (!html.includes('?') && !/X-AUTH-TOKEN/i.test(html)) return html
  const ownAddress = new RegExp(`(${escaped(ENV.baseurl)}/service/[^\\s"'<>?]*)\\?[^\\s"'<>]*`, 'gi')
  return html.replace(ownAddress, '$1').replace(/X-AUTH-TOKEN(=|%3D|%253D)[^&\s"'<>%]*/gi, '')
}
