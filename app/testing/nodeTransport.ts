/*
 * Sends the app's HTTP requests through Node's own client, for tests without a browser. The
 * function put into the shared transport turns a form into multipart bytes, sends one request and
 * collects its answer. Refused connections, timeouts and aborts come back as a status instead of
 * an error: 0 when no answer came, -1 when the request was ended on purpose.
 */
import { request as open } from 'node:http'
import { transport, type Reply, type Sending } from '@/shell/http/transport'

const BOUNDARY = 'end-of-part'

/** A form with files, as browsers send it. */
async function encoded(form: FormData) {
  const parts = Array.from(form, async ([name, value]) => {
    const isFile = typeof value !== 'string'
    const about = isFile
      ? `; filename="${value.name}"\r\nContent-Type: ${value.type || 'application/octet-stream'}`
      : ''
    const head = `--${BOUNDARY}\r\nContent-Disposition: form-data; name="${name}"${about}\r\n\r\n`
    const content = isFile ? Buffer.from(await value.arrayBuffer()) : Buffer.from(value)
    return Buffer.concat([Buffer.from(head), content, Buffer.from('\r\n')])
  })
  return Buffer.concat([...(await Promise.all(parts)), Buffer.from(`--${BOUNDARY}--\r\n`)])
}

async function send({ method, url, body, signal, responseType, timeout, ...options }: Sending): Promise<Reply> {
  // A signal that has already aborted sends no further event, so the listener below would never
  // hear of it.
  if (signal?.aborted) return { status: -1, headers: {} }
  const isForm = body instanceof FormData
  const type = isForm && { 'Content-Type': `multipart/form-data; boundary=${BOUNDARY}` }
  // Node throws on a header whose value is undefined, so those are dropped. The form's type comes
  // last and replaces one of the same spelling.
  const given = Object.entries({ ...options.headers, ...type }).filter(([, value]) => value !== undefined)
  const content = isForm ? await encoded(body) : Buffer.from(body ?? '')
  return new Promise((resolve) => {
    let status = 0
    const end = () => {
      status = -1
      request.destroy()
    }
    const request = open(url, { method, headers: { ...Object.fromEntries(given), 'Content-Length': content.length } })
    request.on('response', (response) => {
      const chunks: Buffer[] = []
      response.on('data', (chunk: Buffer) => {
        chunks.push(chunk)
        options.onDownloadProgress?.()
      })
      response.on('end', () => {
        const data = Buffer.concat(chunks)
        const headers = response.headers as Reply['headers']
        resolve({ status: response.statusCode!, headers, data: responseType === 'arraybuffer' ? data : String(data) })
      })
    })
    request.on('error', () => undefined) // its end follows
    // After a whole answer this second resolve changes nothing. Otherwise it is what settles the
    // promise.
    request.on('close', () => {
      signal?.removeEventListener('abort', end)
      resolve({ status, headers: {} })
    })
    request.on('finish', () => options.onUploadProgress?.({ loaded: content.length, total: content.length }))
    // Zero means no limit.
    request.setTimeout(timeout ?? 0, end)
    signal?.addEventListener('abort', end)
    request.end(content)
  })
}

/** Lets tests without a browser reach a server. */
export const useNodeTransport = () => void (transport.send = send)
