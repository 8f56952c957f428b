import { getCurrentScope, reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import type { SmallProfile, UserWrapper } from './User'

/** In milliseconds: the wait before a question that got no answer is put again. */
const ASKS_AGAIN = 5000

/**
 * Asks whether somebody else signs in with an address or number. Only the newest question counts, so that an answer about
 * an earlier text never speaks for the present one.
 */
export function useAddressCheck(userId: Id | undefined, find: (value: string) => Promise<UserWrapper>) {
  const state = reactive<Answer & { isChecking: boolean }>({ isChecking: false, outcome: 'free' })
  let newest = Promise.resolve()
  let timer: ReturnType<typeof setTimeout> | undefined
  const form = getCurrentScope()!

  /** Without a value there is nothing to ask. */
  function check(value: string | false | undefined) {
    clearTimeout(timer)
    if (!form.active) return // also when a profile that was opened over it closes later
    state.isChecking = Boolean(value)
    if (!value) state.outcome = 'free'
    const mine = (newest = value ? ask(value).then(take) : Promise.resolve())
    function take(answer: Answer) {
      if (mine !== newest) return
      Object.assign(state, { isChecking: false, ...answer })
      if (answer.outcome === 'failed') timer = setTimeout(() => check(value), ASKS_AGAIN) // else the form could never be sent
    }
  }

  const ask = (value: string): Promise<Answer> =>
    find(value).then(
      ({ user, smallProfile }) => ({ outcome: user.id === userId ? 'free' : 'taken', holder: smallProfile }),
      (error: unknown) => ({ outcome: ServerErrorService.notFound(error) ? 'free' : 'failed' }),
    )

  /** Waits for the answer about the present value. */
  async function isFree() {
    for (let seen: Promise<void> | undefined; seen !== newest;) await (seen = newest)
    return state.outcome === 'free'
  }

  return { state, check, isFree }
}

interface Answer {
  outcome: 'free' | 'taken' | 'failed'
  /** By whom it is taken; without a name when that is no business of whoever asks. */
  holder?: SmallProfile
}
