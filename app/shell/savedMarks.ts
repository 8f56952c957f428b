import { createOutbox } from './outbox/createOutbox'
import { createWaitingItems, type Waiting } from './outbox/waitingItems'
import type { Id } from './records'
import { sameSession } from './session/sameSession'
import { UNSENT_MARKS } from './storage/keys'

/** A mark that the server doesn't have yet. */
interface Wish extends Waiting {
  isOn: boolean
  /** What the server has confirmed. */
  saved: boolean
}

type Show = (isOn: boolean) => void

interface Kind<Answer> {
  /** No other kind has the same. */
  name: string
  send(isOn: boolean, id: Id): Promise<Answer>
  /** Gets the answer to the last wish only. */
  take(answer: NoInfer<Answer>, id: Id): unknown
  /** For marks of an earlier run, which nobody has pressed in this one. */
  show(isOn: boolean, id: Id): void
}

/**
 * For marks that people put on records and take off, such as stars and likes. A press shows at once, and is saved when there is
 * a line, also after a restart; when the server refuses, the mark goes back to what it has confirmed. The press that began
 * the saving fails when its user is still there.
 */
export function createSavedMarks<Answer>({ name, send, take, show }: Kind<Answer>) {
  const wishes = createWaitingItems<Wish>({
    key: `${UNSENT_MARKS}${name}/`,
    isWhole: ({ isOn }) => isOn !== undefined,
    placeOf: ({ cmId }) => cmId,
  })
  /** How the marks are shown that were pressed in this run. */
  const shown = new Map<Id, Show>()
  const showWish = (id: Id, isOn: boolean) => (shown.has(id) ? shown.get(id)!(isOn) : show(isOn, id))

  /** One request at a time for each record: of two, the older could be the last to arrive. */
  async function deliver(wish: Wish) {
    const { cmId: id } = wish
    showWish(id, wish.isOn) // what was loaded meanwhile doesn't know of it
    let answer: Answer
    do {
      const { isOn } = wish
      answer = await sameSession(send(isOn, id))
      wishes.change(wish, { saved: isOn })
    } while (wish.saved !== wish.isOn)
    wishes.remove(wish) // the next press begins anew
    await take(answer, id)
  }

  function goBack(wish: Wish) {
    wishes.remove(wish)
    showWish(wish.cmId, wish.saved)
  }

  const outbox = createOutbox(wishes, deliver, { refused: goBack, isLasting: true })

  return {
    start: outbox.start,
    /** `isOn` says whether the mark was set when the user pressed. */
    async toggle(id: Id, isOn: boolean, showHere: Show) {
      shown.set(id, showHere)
      showHere(!isOn)
      const held = wishes.find(id)
      if (held) return wishes.change(held, { isOn: !isOn })
      await outbox.send({ cmId: id, isOn: !isOn, saved: isOn })
    },
  }
}
