import { settingsFor } from '../app/shell/settings'

/** What the native projects know of the app: its name, ids and addresses. */
export const { settings } = settingsFor(process.env.PROFILE || 'tellimora', 'device')

const STAGES = ['alpha', 'beta', 'rc']
/** Google takes none above. */
const HIGHEST = 2_100_000_000

/**
 * Stores take an update only with a higher whole number: 3.9.0 is 30900999, and 3.9.0-beta.2 before it 30900402. A version that
 * would get that of another one has none.
 */
export function storeNumber(version: string) {
  const parts = /^(\d{1,3})\.(\d\d?)\.(\d\d?)(?:-(alpha|beta|rc)\.?(1?\d?\d)?)?$/.exec(version)
  if (!parts) return undefined
  const [, major, minor, patch, stage, count = 0] = parts
  const place = stage ? (STAGES.indexOf(stage) + 1) * 200 + Number(count) : 999
  const number = ((Number(major) * 100 + Number(minor)) * 100 + Number(patch)) * 1000 + place
  return number > HIGHEST ? undefined : number
}
