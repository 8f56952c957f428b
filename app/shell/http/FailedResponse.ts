import { isAxiosError } from 'axios'

export interface RequestRecord {
  method: string
  /** The address with its query. */
  url: string
  headers: Record<string, unknown>
}

/** A request that failed. It never holds the request's body, which can carry passwords and codes. */
export class FailedResponse extends Error {
  constructor(
    /** The HTTP status; -1 when a time-out or the caller ended the request, 0 when no answer came for another reason. */
    readonly status: number,
    readonly config: RequestRecord,
    readonly headers: Record<string, unknown> = {},
    readonly data?: unknown,
  ) {
    super(`Server error: ${config.method} ${status} ${config.url}`)
  }
}

const ENDED = ['ERR_CANCELED', 'ECONNABORTED', 'ETIMEDOUT']

/** Anything but a failed request, a fault in our own code for example, comes back as it is. */
export function toFailedResponse(error: unknown, { method, url, headers }: RequestRecord) {
  if (!isAxiosError(error)) return error
  const request = { method, url, headers }
  const { response, code } = error
  // One that began as a success has broken off.
  if (response && response.status >= 300)
    return new FailedResponse(response.status, request, { ...response.headers }, response.data)
  return new FailedResponse(ENDED.includes(code ?? '') ? -1 : 0, request)
}
