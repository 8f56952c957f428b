import { ownFollowers } from './tenant'
import { errorForTerminal } from './terminal'

/** Does what no call waits for. Nobody could answer for its failure, and it must end neither the server nor what follows. */
export function unattended(work: () => void) {
  try {
    work()
  } catch (error) {
    console.error('Something that goes on by itself failed:', errorForTerminal(error))
  }
}

/** To be told after a change that nobody's call has made: it is kept at once then, as the others are. */
export const changedByItself = ownFollowers<[]>()
