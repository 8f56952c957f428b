import type { CellObject } from '@e965/xlsx'

type Value = string | number | undefined

/** The days of spreadsheets are counted from here; up to the 60th programs differ. */
const FIRST_DAY = Date.parse('1899-12-30')
const DAY = 86_400_000

/** A moment, or how long something has taken: "7:30". A sum of hours shows them all, also beyond a day. */
function momentIn(text: string): CellObject | undefined {
  const [, hours, minutes] = /^(\d{1,3}):([0-5]\d)$/.exec(text) ?? []
  if (hours)
    return { t: 'n', v: (Number(hours) * 60 + Number(minutes)) / 1440, z: hours.length > 1 ? '[hh]:mm' : '[h]:mm' }
  const [, day, time] = /^(\d{4}-\d\d-\d\d)(?: (\d\d:\d\d))?$/.exec(text) ?? []
  const at = Date.parse(`${day}T${time ?? '00:00'}Z`)
  const isReal = !Number.isNaN(at) && new Date(at).toISOString().startsWith(text.replace(' ', 'T'))
  const v = (at - FIRST_DAY) / DAY
  return isReal && v > 60 ? { t: 'n', v, z: time ? 'yyyy-mm-dd hh:mm' : 'yyyy-mm-dd' } : undefined
}

/** What stands behind an amount, or before it: "12,50 €", "12 CHF", "80 km", "2 h", "3 Paar", "€ 12,50", "CHF 12.50". */
const UNIT =
  /^(\p{Sc}|CHF|EUR)|(\p{Sc}|[A-Z]{3}|[Ee]uro?|EURO|[Kk][MmGg]|h|[Ss]t[dk]\.?|Stunden?|[Mm]in(\.|uten?)?|Tage?|[Ss]tück|[Pp]aar|Person(en)?)$/u

/** Units are told apart by their first three letters; these mean the same. */
const sameUnits: Record<string, string> = { '€': 'eur', h: 'stu', std: 'stu', stk: 'stü' }

/** Reads numbers and amounts as they are written in a region, of which it takes an example. A "007" is none. */
function numberReader(example: string) {
  const [group, point] = [/\D/.exec(example)![0], example.at(-2)!]
  const pattern = RegExp(`^-?(0|[1-9]\\d{0,2}(\\${group}\\d{3})+|[1-9]\\d{0,11})(?:\\${point}(\\d{1,3}))?$`)
  return (written: string): CellObject | undefined => {
    // "50,-" is 50. Of apostrophes keyboards have one, regions the other.
    const amount = written.replace(UNIT, '').replace(/[.,][-–]+\s*$/, '')
    const text = amount.trim().replaceAll(/['’]/g, group)
    const [, , hasGroups, decimals = ''] = pattern.exec(text) ?? []
    if (!pattern.test(text)) return undefined
    const v = Number(text.replaceAll(group, '').replace(point, '.'))
    const z = (hasGroups ? '#,##0' : '0') + (decimals && `.${'0'.repeat(decimals.length)}`)
    return { t: 'n', v, z: written.replace(/^[^-\d]+|\D+$/g, '"$&"').replace(/-?\d(.*\d)?/, z) }
  }
}

/**
 * Excel shows the lines of a text one behind the other, and the cells of a pasted table, and glues their words together.
 * It counts "Köln" and "Köln ", as phones complete it, as two.
 */
const plain = (value: Value) => (typeof value === 'string' ? value.trim().replaceAll(/(?<=\S)(?=[\t\n])/g, ' ') : value)

/** Whether all texts of a column are surely read: "1.200" beside "99.90" is 1200, written by somebody from elsewhere. */
function areRead(cells: (CellObject | undefined)[]) {
  const exact = cells.filter((cell) => String(cell?.z).includes('.000'))
  const canBeThousands = exact.some((cell) => Number(cell!.v) >= 1 && Number(cell!.v) < 1000)
  return cells.every(Boolean) && (!canBeThousands || exact.length === cells.length)
}

/**
 * The cells of a column with which people reckon, where all of its texts are numbers or all are moments. They look as the texts do.
 * A single other one leaves the column as it is: a sum would lack it without a word. A dash stands for nothing.
 */
export function reckonedCells(values: Value[]): (Value | CellObject)[] {
  // "4.5" can also be a day, but not beside "6,5", which people from elsewhere have written.
  // "7.30" can also be a time, beside "7,5" and "8.75" too, but not among prices.
  const written = values.join('\n')
  const arePrices = /\p{Sc}|EUR|CHF/iu.test(written)
  const point = arePrices ? /^(\D*\d+(?:,\d{3})*)\.(?=\d\d?(?!\d))/ : /^(\D*\d+)\.(?=\d(\d\d)?(?!\d))/
  const isMixed = [/\d,\d\d?(?!\d)/, /\d\.\d\d?(?!\d)/].every((decimals) => decimals.test(written))
  const trimmed = (value: string) =>
    (isMixed ? value.replace(point, (start) => `${start.replaceAll(/[.,]/g, '')},`) : value).trim()
  const texts = values.flatMap((value) => (typeof value === 'string' && /[^\s/–—-]/.test(value) ? trimmed(value) : []))
  const unitOf = (text: string) => {
    const unit = UNIT.exec(text)?.[0].toLowerCase().slice(0, 3)
    return unit && (sameUnits[unit] ?? unit)
  }
  const units = new Set(texts.flatMap((text) => unitOf(text) ?? []))
  const own = (1_234_567.5).toLocaleString(undefined, { numberingSystem: 'latn' })
  // "12,5" is a number wherever it is read, "12.5" can also be a day, but not beside "1'250.50".
  const regions = [own, '1.234.567,5', ...(texts.some((text) => /\d['’]\d/.test(text)) ? ["1'234'567.5"] : [])]
  const read = units.size < 2 && [momentIn, ...regions.map(numberReader)].find((reader) => areRead(texts.map(reader)))
  return read ? values.map((value) => (typeof value === 'string' ? read(trimmed(value)) : value)) : values.map(plain)
}
