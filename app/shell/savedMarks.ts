import type { Id } from './records'
import { sameSession, watchSession } from './session/sameSession'

interface Mark<Answer> {
  /** Whether the mark was set when the user pressed. */
  isOn: boolean
  show(isOn: boolean): void
  send(isOn: boolean): Promise<Answer>
  /** Gets the answer to the last wish only. */
  take(answer: Answer): unknown
}

/**
 * For marks that people put on records and take off, such as stars and likes. A press shows at once; when the server
 * refuses, the mark goes back to what it has confirmed, and the press that began the saving fails.
 */
export function createSavedMarks() {
  const wishes = new Map<Id, { isOn: boolean; isOver(): boolean }>()

  /** One request at a time for each record: of two, the older could be the last to arrive. */
  async function toggle<Answer>(id: Id, { isOn, show, send, take }: Mark<Answer>) {
    show(!isOn)
    const running = wishes.get(id)
    if (running && !running.isOver()) return void (running.isOn = !isOn)

    const wish = { isOn: !isOn, isOver: watchSession() }
    wishes.set(id, wish)
    let saved = isOn
    let answer: Answer
    try {
      do {
        answer = await sameSession(send(!saved))
        saved = !saved
      } while (saved !== wish.isOn)
    } catch (error) {
      if (wish.isOver()) return // nobody is left who would want to know
      show(saved)
      throw error
    } finally {
      if (wishes.get(id) === wish) wishes.delete(id)
    }
    await take(answer)
  }

  return { toggle }
}
