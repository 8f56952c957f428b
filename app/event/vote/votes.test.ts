import { afterEach, expect, test, vi } from 'vitest'
import { initPossibleEventDates } from '@/ui/date-choice/possibleEventDates'
import { countYes, datesHere, findLeaders, nameOf, optionsOf, savedChoices, type Choices } from './votes'

afterEach(() => vi.unstubAllEnvs())

/** "ann -ben me": who says yes, and who no. */
const place = (id: string, votes: string) => {
  const voters = votes.split(' ').filter(Boolean)
  return {
    id,
    location: id,
    usersAlreadyVoted: voters.map((voter) => voter.replace('-', '')),
    usersPositivelyVoted: voters.filter((voter) => !voter.startsWith('-')),
    currentUserHasPositivelyVoted: voters.includes('me'),
  }
}

test.each<[string, string[], Choices, number[], string[]]>([
  ['as saved', ['ann me', 'ben -me', ''], {}, [2, 1, 0], ['a']],
  ['a yes taken back', ['ann me', 'ben', ''], { a: false }, [1, 1, 0], ['a', 'b']],
  ['a new yes', ['ann me', 'ann ben', ''], { b: true }, [2, 3, 0], ['b']],
  ['no vote at all', ['-ann', '-me', ''], {}, [0, 0, 0], []],
])('votes and leaders: %s', (_name, votes, chosen, counts, leaders) => {
  const options = optionsOf(votes.map((voters, index) => place('abc'[index]!, voters)))
  const choices = { ...savedChoices(options, 'me'), ...chosen }
  expect(options.map((option) => countYes(option, choices))).toEqual(counts)
  expect(findLeaders(options, choices)).toEqual(leaders)
})

test('people vote on the times of a poll from abroad by their own clock', () => {
  vi.stubEnv('TZ', 'Pacific/Auckland')
  const possibleEventDates = initPossibleEventDates([
    { id: 'a', date: { year: 2040, month: 0, day: 12, hour: 21, minute: 0 } },
    { id: 'b', date: { year: 2040, month: 0, day: 14 } },
  ])
  const namesIn = (timeZone?: string) => optionsOf(datesHere({ possibleEventDates, timeZone })).map(nameOf)
  expect(namesIn('Europe/Berlin')).toEqual(['Fri, Jan 13, 2040 9:00 AM', 'Sat, Jan 14, 2040'])
  expect(namesIn()).toEqual(['Thu, Jan 12, 2040 9:00 PM', 'Sat, Jan 14, 2040'])
})
