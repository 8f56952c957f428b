import type { Anonymity, FormType } from './Form'

/** Among fewer people it shows whose an answer is, without names too. */
const ENOUGH = 5

interface Reach {
  /** How many people were asked besides the sender; only some servers tell. */
  reachedCount?: number
}
export const areFew = ({ reachedCount = ENOUGH }: Reach) => reachedCount < ENOUGH

/** Whether people should know that names are hidden. Who has read a campaign is never hidden. */
export const isMarkedAnonymous = (type: FormType, record: Reach & { anonymous: Anonymity }) =>
  type === 'form' ? record.anonymous.INIT : type === 'survey' && record.anonymous.L1 && !areFew(record)

/** Beside a hidden name the minute could tell who it was. Visitors have no name that is hidden. */
export const hidesTimes = (record: { anonymous: Anonymity }) => Object.values(record.anonymous).some(Boolean)
