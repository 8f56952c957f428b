import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Id } from '@/shell/records'
import type { PossibleEventDate, PossibleLocation } from '../data/Event'

/** A date or a place of a poll, with everybody's votes as they are saved. */
export interface VoteOption {
  id: Id
  date?: PossibleEventDate
  location?: string
  voters: Set<Id>
  /** The voters who have said yes. */
  supporters: Set<Id>
  isOwnYes: boolean
}
/** Yes or no by the option's id, as the user has it on screen. */
export type Choices = Record<Id, boolean>

/** The option to vote on. One that the server doesn't know yet can't be voted on. */
const toOption = (record: PossibleEventDate | PossibleLocation, counts: (userId: Id) => boolean): VoteOption[] =>
  record.id
    ? [
        {
          id: record.id,
          ...('location' in record ? { location: record.location } : { date: record }),
          voters: new Set(record.usersAlreadyVoted?.filter(counts)),
          supporters: new Set(record.usersPositivelyVoted?.filter(counts)),
          isOwnYes: Boolean(record.currentUserHasPositivelyVoted),
        },
      ]
    : []

/** `counts`: whose votes are in force. */
export const optionsOf = (records: (PossibleEventDate | PossibleLocation)[] = [], counts = (_userId: Id) => true) =>
  records.flatMap((record) => toOption(record, counts))

/** Yes, no, or nothing yet. */
export const voteOf = ({ voters, supporters }: VoteOption, userId: Id) =>
  supporters.has(userId) || (voters.has(userId) ? false : undefined)

export const savedChoices = (options: VoteOption[], userId: Id): Choices =>
  Object.fromEntries(
    options.filter(({ voters }) => voters.has(userId)).map(({ id, isOwnYes }) => [id, isOwnYes] as const),
  )

/** How many say yes when the user's choice on screen counts in place of the saved one. */
export const countYes = ({ id, supporters, isOwnYes }: VoteOption, choices: Choices) =>
  supporters.size - Number(isOwnYes) + Number(choices[id] ?? false)

/** The options with the most votes: several when they are level, none without any vote. */
export function findLeaders(options: VoteOption[], choices: Choices): Id[] {
  const most = Math.max(1, ...options.map((option) => countYes(option, choices)))
  return options.filter((option) => countYes(option, choices) === most).map(({ id }) => id)
}

/** An option as one speaks of it. */
export function nameOf({ date, location = '' }: VoteOption) {
  if (!date?.dateInfos) return location
  const { startAsRealDate, isAllDay } = date.dateInfos
  return ZvDateFormatService[isAllDay ? 'formatDate' : 'formatDateAndTime'](startAsRealDate)
}
