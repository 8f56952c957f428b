import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Event, ParticipationState } from '../data/Event'

const choices: [ParticipationState, KeyUnder<'common.button'>][] = [
  ['JOIN', 'yes'],
  ['MAYBE', 'maybe_abbr'],
  ['DECLINE', 'no'],
]

/** What somebody can answer who is asked whether they come. */
export const answerChoices = ({ options }: Event) =>
  choices
    .filter(([value]) => value !== 'MAYBE' || options.participationStateMaybeAllowed)
    .map(([value, key]) => ({ value, name: t(`common.button.${key}`) }))
