/** A request as it goes out. */
export interface Sending {
  method: string
  url: string
  headers: Record<string, string | undefined>
  body?: string | FormData
  /** Without one the answer is text. */
  responseType?: 'text' | 'blob' | 'arraybuffer'
  /** In milliseconds, for the whole request. */
  timeout?: number
  signal?: AbortSignal
  onUploadProgress?: (progress: { loaded: number; total: number }) => void
  onDownloadProgress?: () => void
}

export interface Reply {
  /** The HTTP status; -1 when a time-out or the caller ended the request, 0 when no answer came for another reason. */
  status: number
  /** By their names in small letters. */
  headers: Record<string, string | undefined>
  data?: unknown
}

function headersOf(request: XMLHttpRequest) {
  const lines = request.getAllResponseHeaders().split('\r\n').filter(Boolean)
  return Object.fromEntries(
    lines.map((line) => {
      const end = line.indexOf(':')
      return [line.slice(0, end).toLowerCase(), line.slice(end + 1).trim()]
    }),
  )
}

/** What no header can hold. The key of an organisation in a mistyped link can have it, and the browser would send nothing. */
const UNFIT = /[^\t\x20-\x7e\x80-\xff]/g

declare global {
  interface Window {
    /** What public/firstPaint.js has asked for while the app was still on its way. */
    askedAhead?: { url: string; request: XMLHttpRequest }
  }
}

/** The app's first request may be under way already. Whatever else that was is out of date later. */
function takeAskedAhead(url: string) {
  const { askedAhead } = window
  delete window.askedAhead
  const isLost = askedAhead?.request.readyState === XMLHttpRequest.DONE && askedAhead.request.status !== 200
  return askedAhead?.url === url && !isLost ? askedAhead.request : undefined
}

/** The newer `fetch` can't tell how far an upload is. */
function sendByBrowser({ method, url, headers, body, signal, ...options }: Sending): Promise<Reply> {
  if (signal?.aborted) return Promise.resolve({ status: -1, headers: {} })
  return new Promise((resolve) => {
    const askedAhead = takeAskedAhead(url)
    const request = askedAhead ?? new XMLHttpRequest()
    if (!askedAhead) {
      request.open(method, url)
      request.responseType = options.responseType ?? ''
      for (const [name, value] of Object.entries(headers))
        if (value !== undefined) request.setRequestHeader(name, value.replace(UNFIT, ''))
    }
    request.timeout = options.timeout ?? 0
    if (options.onUploadProgress) request.upload.onprogress = options.onUploadProgress
    if (options.onDownloadProgress) request.onprogress = options.onDownloadProgress

    const end = () => request.abort()
    signal?.addEventListener('abort', end)
    let unstated = -1
    request.onerror = () => void (unstated = 0)
    // On iOS recordings and films that lie on the device have no status. Firefox takes a lost answer to a PUT for an empty one.
    request.onload = ({ loaded }) => void (unstated = loaded ? 200 : 0)
    // The last event of each request. A page that closes gets no other in some browsers.
    const finish = () => {
      signal?.removeEventListener('abort', end)
      const status = request.status || unstated
      resolve({ status, headers: headersOf(request), data: status > 0 ? request.response : undefined })
    }
    request.onloadend = finish
    if (!askedAhead) request.send(body)
    else if (request.readyState === XMLHttpRequest.DONE) finish()
  })
}

/** What carries requests: tests without a browser have one of their own. */
export const transport = { send: sendByBrowser }
