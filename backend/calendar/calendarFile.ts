import type { Id } from '@/shell/records'
import type { Call } from '../frame/call'
import { now } from '../frame/tenant'

/** An entry for calendar programs. */
export interface FileEntry {
  id: Id
  name: string
  description?: string
  location?: string
  /** A whole day as "20270131", or a moment in UTC as "20270131T080000Z". A whole day as the end no longer belongs to it. */
  start: string
  end: string
  isCanceled?: boolean
}

/** A moment as it stands in the file, in UTC. */
export const momentText = (date: Date) => date.toISOString().replace(/[-:]|\.\d+/g, '')

const dateLine = (name: string, date: string) => `${name}${date.includes('T') ? '' : ';VALUE=DATE'}:${date}`

/** Calendar programs refuse the whole file for a control character in a pasted text. */
const escaped = (text: string) =>
  text
    .replace(/[\\;,]/g, '\\$&')
    .replace(/\r\n?|\n/g, '\\n')
    .replace(/(?!\t)\p{Cc}/gu, '')

/** Lines have 75 bytes at most; what is longer goes on in the next one after a blank. */
function folded(line: string) {
  let bytes = 0
  return Array.from(line, (letter) => {
    const length = Buffer.byteLength(letter)
    bytes += length
    if (bytes <= 75) return letter
    bytes = 1 + length
    return `\r\n ${letter}`
  }).join('')
}

const linesOf = ({ id, name, description, location, start, end, isCanceled }: FileEntry) => [
  'BEGIN:VEVENT',
  `UID:${id}@tellimora`,
  `DTSTAMP:${momentText(new Date(now()))}`,
  dateLine('DTSTART', start),
  // An end has to lie after the start. Without one a whole day takes that day, and a moment no time.
  ...(end > start ? [dateLine('DTEND', end)] : []),
  `SUMMARY:${escaped(name)}`,
  ...(description ? [`DESCRIPTION:${escaped(description)}`] : []),
  ...(location ? [`LOCATION:${escaped(location)}`] : []),
  ...(isCanceled ? ['STATUS:CANCELLED'] : []),
  'END:VEVENT',
]

/**
 * A file that calendar programs read. Under its name people find one that they have subscribed to: without a word about it some
 * programs ask only once a week what has changed.
 */
export function calendarFile(entries: FileEntry[], name?: string) {
  const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Tellimora//Events//EN']
  const renewed = ['REFRESH-INTERVAL;VALUE=DURATION:PT1H', 'X-PUBLISHED-TTL:PT1H']
  const named = name ? [`X-WR-CALNAME:${escaped(name)}`, ...renewed] : []
  return [...head, ...named, ...entries.flatMap(linesOf), 'END:VCALENDAR', ''].map(folded).join('\r\n')
}

export const answerFile = (call: Call, file: string) =>
  call.body(file, 200, { 'Content-Type': 'text/calendar; charset=utf-8', 'Cache-Control': 'no-store' })
