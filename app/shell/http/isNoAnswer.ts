import { isBackendUrl } from '../config'
import type { Answer } from './http'

/** Company proxies, gateways and public networks answer in the back end's place: with a page, such as a sign-in form. */
function isForeignPage({ data, headers, config, status }: Answer) {
  if ((config.zvTakesPage && status < 300) || !data || !isBackendUrl(config.url)) return false
  return String(headers['content-type']).startsWith('text/html') || (typeof data === 'string' && /^\s*</.test(data))
}

/** What nothing takes when it is compressed. */
const COMPRESSED_NOTHING = 20

/**
 * Firefox ends what a page still loads when it closes with the status that had come, and nothing in it. Changes can have
 * such an answer: only the length that was announced tells that there is more to it.
 */
function isCutOff({ data, headers, config }: Answer) {
  if (data !== '' || !String(headers['content-type']).startsWith('application/json')) return false
  const length = headers['content-length']
  return config.method === 'GET' ? length !== '0' : Number(length) > COMPRESSED_NOTHING
}

/** True for what doesn't come from the back end, or not whole. Whoever leaves the company's network gets a page with 403. */
export const isNoAnswer = (answer: Answer) =>
  answer.status === 403 ? isForeignPage(answer) : answer.status < 300 && (isForeignPage(answer) || isCutOff(answer))
