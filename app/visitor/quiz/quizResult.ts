import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { isInUse } from '@/tenant/inUse'

/** The result travels in the address, so that it can be opened again. */
export interface QuizResult {
  numberOfQuestions: number
  correctAnswers: number
}

/** The build's quiz, if it has one and the organisation wants it. */
export const quiz = () => (isInUse('quiz') ? BASE_CONFIG.switches.quiz : undefined)

/** The quiz's name, in the app's language only: the start page invites nobody to a quiz that they can't read. */
export const nameOfQuiz = () => quiz()?.names[ZvLanguageService.getLanguage()]

/** Reads a result from the address; nothing when it holds none. */
export function readResult(text: string | undefined): QuizResult | undefined {
  try {
    const { numberOfQuestions, correctAnswers } = JSON.parse(text ?? '') as QuizResult
    const isPossible = Number.isInteger(numberOfQuestions) && Number.isInteger(correctAnswers) && correctAnswers >= 0
    return isPossible && correctAnswers <= numberOfQuestions ? { numberOfQuestions, correctAnswers } : undefined
  } catch {
    return undefined
  }
}

/** More than half of the answers were right. */
export const isPassed = ({ numberOfQuestions, correctAnswers }: QuizResult) => correctAnswers * 2 > numberOfQuestions

/** Goes to another step of the quiz, which stays in the frame in which it was begun. All its steps are one entry of "back". */
export function showQuizStep(step: 'quiz' | 'quiz_question' | 'quiz_result', result?: QuizResult) {
  const { name, query } = router.currentRoute.value
  const frame = String(name).replace(/\.[^.]*$/, '')
  const params = result ? { quizResult: JSON.stringify(result) } : {}
  return router.replace({ name: `${frame}.${step}`, params, query })
}
