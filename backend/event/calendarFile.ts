import type { ServerDate } from '@/shell/records'
import { endOf, timeOf } from './dates'
import type { StoredEvent } from './events'

const digits = (value: number) => String(value).padStart(2, '0')

/** Without a zone: the time on the clock wherever the calendar is read. */
function dateLine(name: string, { year, month, day, hour, minute = 0 }: ServerDate, isAllDay: boolean) {
  const date = `${year}${digits(month + 1)}${digits(day)}`
  return isAllDay ? `${name};VALUE=DATE:${date}` : `${name}:${date}T${digits(hour ?? 0)}${digits(minute)}00`
}

const escaped = (text: string) => text.replace(/[\\;,]/g, '\\$&').replace(/\r\n?|\n/g, '\\n')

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

function entryOf({ id, name, description, selectedDate, selectedEnd, selectedLocation, ...event }: StoredEvent) {
  const isAllDay = selectedDate!.hour === undefined
  const stamp = event.lastModified.replace(/[-:]|\.\d+/g, '')
  return [
    'BEGIN:VEVENT',
    `UID:${id}@tellimora`,
    `DTSTAMP:${stamp}`,
    dateLine('DTSTART', selectedDate!, isAllDay),
    dateLine('DTEND', timeOf(endOf(selectedEnd!)), isAllDay),
    `SUMMARY:${escaped(name)}`,
    ...(description ? [`DESCRIPTION:${escaped(description)}`] : []),
    ...(selectedLocation ? [`LOCATION:${escaped(selectedLocation)}`] : []),
    ...(event.canceled ? ['STATUS:CANCELLED'] : []),
    'END:VEVENT',
  ]
}

/** Scheduled events as a file that calendar programs read. */
export function calendarFile(events: StoredEvent[]) {
  const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', 'PRODID:-//Tellimora//Events//EN']
  return [...head, ...events.flatMap(entryOf), 'END:VCALENDAR', ''].map(folded).join('\r\n')
}
