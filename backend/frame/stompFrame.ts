export interface Frame {
  command: string
  headers: Record<string, string>
  body: string
}

const escapes: Record<string, string> = { '\\r': '\r', '\\n': '\n', '\\c': ':', '\\\\': '\\' }
const decode = (text: string) => text.replace(/\\[rnc\\]/g, (code) => escapes[code]!)
const encode = (text: string) =>
  text.replace(/[\\\r\n:]/g, (char) => ({ '\\': '\\\\', '\r': '\\r', '\n': '\\n', ':': '\\c' })[char]!)

/** The first frame has seven, the others have three. */
const MOST_HEADERS = 50
/** Only the first frame has longer ones: its token, which isn't encoded. */
const LONGEST_ENCODED = 1000

/** Reads one STOMP 1.2 frame; nothing for a heart-beat. */
export function parseFrame(text: string): Frame | undefined {
  const frame = text.replace(/^[\r\n]+/, '')
  if (!frame) return undefined
  const end = frame.search(/\r?\n\r?\n/)
  const [command = '', ...lines] = (end < 0 ? frame : frame.slice(0, end)).split(/\r?\n/, MOST_HEADERS + 1)
  const plain = command === 'CONNECT' || command === 'STOMP'
  const headers: Record<string, string> = Object.create(null)
  for (const line of lines) {
    const colon = line.indexOf(':')
    const [name, value] = [line.slice(0, colon), line.slice(colon + 1)].map((part) =>
      plain ? part : decode(part.slice(0, LONGEST_ENCODED)),
    )
    headers[name!] ??= value! // of repeated headers the first one counts
  }
  const body = end < 0 ? '' : frame.slice(end).replace(/^\r?\n\r?\n/, '')
  return { command, headers, body: body.replace(/\0[\s\S]*$/, '') }
}

export function writeFrame(command: string, headers: Record<string, string>, body = '') {
  const plain = command === 'CONNECTED'
  const lines = Object.entries(headers).map((header) => (plain ? header : header.map(encode)).join(':'))
  return `${[command, ...lines].join('\n')}\n\n${body}\0`
}
