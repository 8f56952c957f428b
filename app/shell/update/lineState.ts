import { reactive } from 'vue'
import type { Ms } from '../records'
import { zvStorage } from '../storage/zvStorage'

const KEY = 'lastAnswer'
/** In milliseconds: answers come by the dozen, and a minute is all that people read of it. */
const STORED_EVERY = 30_000

const state = reactive({ isLost: false, lastAnswer: 0 })

/** Whether the server answers, for screens that say how old they are. */
export const lineState = {
  isLost: () => state.isLost,
  /** Also in an earlier run; nothing when it never has. */
  lastAnswer: () => state.lastAnswer || (zvStorage.p[KEY] as Ms | undefined),
  note(hasCome: boolean) {
    state.isLost = !hasCome
    if (!hasCome) return
    state.lastAnswer = Date.now()
    if (state.lastAnswer - Number(zvStorage.p[KEY] ?? 0) > STORED_EVERY) zvStorage.set(KEY, state.lastAnswer)
  },
}
