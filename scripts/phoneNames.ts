import { settingsFor } from '../app/shell/settings'

/** What the native projects know of the app: its name, ids and addresses. */
export const { settings } = settingsFor(process.env.PROFILE || 'tellimora', 'device')

const STAGES = ['alpha', 'beta', 'rc']

/** Stores take an update only with a higher whole number: 3.9.0 is 30900999, and 3.9.0-beta.2 before it 30900402. */
export function storeNumber(version: string) {
  const [release = '', preview] = version.split('-')
  const whole = release.split('.').reduce((number, part) => number * 100 + Number(part), 0)
  if (!preview) return whole * 1000 + 999
  const [stage = '', count] = preview.split('.')
  return whole * 1000 + (STAGES.indexOf(stage) + 1) * 200 + Number(count ?? 0)
}
