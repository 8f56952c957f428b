import type { AxiosResponse } from 'axios'
import { isBackendUrl } from '../config'

declare module 'axios' {
  interface AxiosRequestConfig {
    /** What is asked for is a file that can be a web page itself. */
    zvTakesPage?: boolean
  }
}

/**
 * Company proxies, gateways and public networks answer in the back end's place: with a page, such as a sign-in form, and
 * the status of a success.
 */
function isForeignPage({ data, headers, config }: AxiosResponse<unknown>) {
  if (config.zvTakesPage || !data || !isBackendUrl(config.url!)) return false
  const isPage = String(headers['content-type']).startsWith('text/html')
  return isPage || (typeof data === 'string' && /^\s*</.test(data))
}

/** What nothing takes when it is compressed. */
const COMPRESSED_NOTHING = 20

/**
 * Firefox ends what a page still loads when it closes with the status that had come, and nothing in it. Changes can have
 * such an answer: only the length that was announced tells that there is more to it.
 */
function isCutOff({ data, headers, config }: AxiosResponse<unknown>) {
  if (data !== '' || !String(headers['content-type']).startsWith('application/json')) return false
  const length = headers['content-length'] as string | undefined
  return config.method?.toUpperCase() === 'GET' ? length !== '0' : Number(length) > COMPRESSED_NOTHING
}

/** True for what has the status of a success, and doesn't come from the back end, or not whole. */
export const isNoAnswer = (answer: AxiosResponse<unknown>) => isForeignPage(answer) || isCutOff(answer)
