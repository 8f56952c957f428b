/**
 * Puts a time limit in milliseconds on a copy of a request, replacing one it had: the method and
 * the end of the address decide first, then the kind of answer, else 30,000.
 */
interface TimedRequest {
  method: string
  url: string
  responseType?: string
  timeout?: number
}

function timeoutOf({ method, url, responseType }: TimedRequest) {
  if (method === 'POST' && url.endsWith('/image')) return 120_000
  if (method === 'POST' && /\/(document|multipart)$/.test(url)) return 1_800_000
  const isFile = responseType === 'arraybuffer' || responseType === 'blob'
  return isFile ? 300_000 : 30_000
}

/** Gives uploads and downloads more time than other requests. */
export const timeoutHttpIntercept = {
  request<T extends TimedRequest>(request: T): T {
    return { ...request, timeout: timeoutOf(request) }
  },
}
