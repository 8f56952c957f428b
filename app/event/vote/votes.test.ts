/*
 * Checks how a poll is counted, from short vote strings. `place` turns a string into a saved
 * location, `optionsOf` makes options of these, and the choices made on screen are laid over the
 * saved ones before counts and leaders are compared.
 */
import { expect, test } from 'vitest'
import { countYes, findLeaders, optionsOf, savedChoices, type Choices } from './votes'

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

// In the second case "ann me" has two supporters. The user's saved yes is taken off and the choice
// false adds nothing: 2 - 1 + 0 = 1, level with "ben", so both lead.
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
