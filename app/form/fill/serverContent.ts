import { is } from 'quasar'
import { withGridAnswers } from '../data/answers'
import type { FormInstance } from '../data/Form'
import { ALREADY_SENT } from '../data/formInstances'
import { contentOf, mergeFiles, restoreContent, takeAlong, type WrittenContent } from './writtenContent'

const partOf = (content: WrittenContent, names: string[]) =>
  Object.fromEntries(names.map((name) => [name, content[name]]))

/**
 * Follows what the server has of a form that is written in here, and perhaps on other devices. `saved` is that without what
 * somebody has changed elsewhere in an answer that is changed here too.
 */
export function followServer(form: FormInstance, saved: WrittenContent) {
  /** The content of the server's last answer: what differs from it later was written elsewhere. */
  let known = saved

  /** What the server doesn't have, as it would store it. */
  function unsaved() {
    const [now, own] = [form, withGridAnswers(form)].map(contentOf) as [WrittenContent, WrittenContent]
    return partOf(
      own,
      Object.keys(own).filter((name) => !is.deepEqual(now[name], saved[name])),
    )
  }

  /** Whether a newer state of the form has everything that is written here. */
  function isAllIn(newest: FormInstance | undefined) {
    const content = newest && contentOf(newest)
    return Object.entries(unsaved()).every(([name, words]) => is.deepEqual(words, content?.[name]))
  }

  /** Notes that everything is being sent: the server can have it, though its answer gets lost. */
  const noteSending = () => (known = contentOf(form))

  async function save(send: () => Promise<FormInstance>) {
    const before = known
    const content = noteSending()
    try {
      known = contentOf(await send())
      saved = content
    } catch (error) {
      if ((error as Error).message === ALREADY_SENT) known = before
      throw error
    }
  }

  /**
   * Takes over what was answered elsewhere: a save sends the whole form, and would undo it. `isWriting`: of the texts of a
   * sending, an editor can hold newer words, or pictures that are on their way.
   */
  function takeNews(newest: FormInstance, isWriting: boolean) {
    const [theirs, own] = [contentOf(newest), contentOf(form)]
    const isOld = (name: string) => is.deepEqual(own[name], saved[name]) && !(isWriting && name in newest)
    const written = Object.keys(theirs).filter((name) => !is.deepEqual(theirs[name], known[name]))
    const news = written.filter(isOld)
    const changedTwice = written.filter((name) => !isOld(name))
    const files = mergeFiles(form, changedTwice, [saved, own, theirs])
    known = theirs
    restoreContent(form, { ...partOf(contentOf(newest), news), ...files })
    saved = { ...saved, ...partOf(contentOf(form), news), ...partOf(theirs, Object.keys(files)) }
  }

  /** Takes over the form's next stage, and the words that can go along. Gives the other answers. */
  function goOn({ items, ...newest }: FormInstance) {
    const [written, before] = [unsaved(), known]
    Object.assign(form, newest)
    restoreContent(form, contentOf({ ...newest, items }))
    known = saved = contentOf(form)
    return takeAlong(form, written, before)
  }

  return { saved: () => saved, isAllIn, noteSending, save, takeNews, goOn }
}

export type ServerContent = ReturnType<typeof followServer>
