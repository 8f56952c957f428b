import { computed, onScopeDispose, reactive } from 'vue'
import { useViewEvents } from '@/shell/useViewEvents'
import { quiz, showQuizStep } from './quizResult'

/** In milliseconds after the tap on an answer: when it turns out right or wrong, and when the next question comes. */
const REVEALS = 500
const GOES_ON = 1500

/** Asks one question after the other, from the first one at each entry. */
export function useQuizQuestionController() {
  const questions = quiz()?.questions ?? []
  const state = reactive({
    index: 0,
    correctAnswers: 0,
    /** The answer that was tapped. */
    chosen: undefined as number | undefined,
    isRevealed: false,
  })
  const question = computed(() => questions[state.index])
  let timers: ReturnType<typeof setTimeout>[] = []

  function begin() {
    stop()
    Object.assign(state, { index: 0, correctAnswers: 0, chosen: undefined, isRevealed: false })
    if (!questions.length) void showQuizStep('quiz')
  }
  const stop = () => timers.forEach(clearTimeout)

  /** The first tap counts; the others wait for the next question. */
  function choose(answer: number) {
    if (state.chosen !== undefined) return
    state.chosen = answer
    timers = [setTimeout(reveal, REVEALS), setTimeout(goOn, GOES_ON)]
  }
  function reveal() {
    state.isRevealed = true
    if (question.value!.answers[state.chosen!]!.correctAnswer) state.correctAnswers++
  }
  function goOn() {
    if (state.index + 1 === questions.length) {
      const { correctAnswers } = state
      return void showQuizStep('quiz_result', { numberOfQuestions: questions.length, correctAnswers })
    }
    Object.assign(state, { index: state.index + 1, chosen: undefined, isRevealed: false })
  }

  useViewEvents({ entered: begin, left: stop })
  onScopeDispose(stop)
  return { state, question, count: questions.length, choose }
}
