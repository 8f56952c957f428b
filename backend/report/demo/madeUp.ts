import type { Id } from '@/shell/records'
import type { Act } from '../../frame/acts'

/** Between 0 and 1, always the same for the same numbers. */
function share(...numbers: number[]) {
  const value =
    Math.sin(numbers.reduce((sum, number, place) => sum + number * (12.9898 + 65.2431 * place), 1)) * 43758.5
  return value - Math.floor(value)
}
const numberOf = (id: Id) => Number(id.replaceAll(/\D/g, ''))

/** So many days before the start a whole site was invited. */
const WAVE = 24
const SHARE_OF_WAVE = 0.15
/** The number of days in which all others have come. */
const GROWN_IN = 140

/** How many days before the start something came. */
export function daysSince(id: Id, comesInWaves = false) {
  const isInWave = comesInWaves && share(numberOf(id), 1) < SHARE_OF_WAVE
  return isInWave ? WAVE : Math.ceil(share(numberOf(id), id.charCodeAt(0)) * GROWN_IN)
}

/** How many days somebody took to register: most people do it soon. */
export const daysToRegister = (id: Id) => 1 + Math.floor(6 * share(numberOf(id), 2) ** 2)

const isWeekend = (day: number) => ((day + 4) % 7) % 6 === 0

/** Whether somebody used the app that day. Most do often, some never. */
export function wasActive(id: Id, day: number) {
  const habit = share(numberOf(id), 3)
  return habit > 0.1 && share(day, numberOf(id)) < (0.4 + 0.5 * habit) * (isWeekend(day) ? 0.3 : 1)
}

/** What people did on a day: less on weekends. */
export function actsOn(day: number, activeCount: number): Partial<Record<Act, number>> & { likes: number } {
  const upTo = (most: number, kind: number) =>
    Math.round(most * (isWeekend(day) ? 0.3 : 1) * (0.75 + 0.25 * share(day, kind)))
  const posts = upTo(2.4 * share(day, 12), 16)
  // The more news there are, the more people read, like and talk.
  const interest = activeCount * (0.4 + 0.5 * posts)
  const some = (usual: number, kind: number) => Math.round(usual * (0.75 + 0.5 * share(day, kind)))
  return {
    textSentCount: some(activeCount * 2.2, 6),
    voiceSentCount: some(activeCount * 0.2, 7),
    docSentCount: some(activeCount * 0.12, 8),
    imageSentCount: some(activeCount * 0.35, 9),
    fixPublishedCount: upTo(2 * share(day, 10), 17),
    pollPublishedCount: upTo(1.2 * share(day, 11), 18),
    articlePublishedCount: posts,
    readCount: some(interest * 1.5, 15),
    commentCount: some(interest * 0.1, 13),
    likes: some(interest * 0.4, 14),
  }
}
