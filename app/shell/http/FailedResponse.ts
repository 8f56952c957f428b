export interface RequestRecord {
  method: string
  /** The address with its query. */
  url: string
  headers: Record<string, unknown>
}

/** A request that failed. */
export class FailedResponse extends Error {
  /** Without the request's body, which can carry passwords and codes. */
  readonly config: RequestRecord

  constructor(
    /** As in a `Reply`: -1 for a request that was ended, 0 for one without an answer. */
    readonly status: number,
    request: RequestRecord,
    readonly headers: Record<string, unknown> = {},
    readonly data?: unknown,
  ) {
    super(`Server error: ${request.method} ${status} ${request.url}`)
    this.config = { method: request.method, url: request.url, headers: request.headers }
  }
}
