/*
 * Ties the names of screens to the components that show them, and adds the dialogs of this area.
 * Each component is given as a function that imports it, so nothing is loaded until that function
 * is called.
 */
import type { Subject } from '@/shell/Subject'
import { dialogs } from './dialogs'

/**
 * These four have names because several states share them: posts serves the overview and all
 * articles, and each quiz screen appears under both public.main and home.main.
 */
const posts = () => import('./posts/PublicOverview.vue')
const quiz = () => import('./quiz/Quiz.vue')
const quizQuestion = () => import('./quiz/QuizQuestion.vue')
const quizResult = () => import('./quiz/QuizResult.vue')

/** What the organisation shows to everybody. The quiz is for members, too. */
export const visitor: Subject = {
  screens: {
    public: () => import('./frame/PublicHome.vue'),
    'public.main.start': () => import('./start/PublicStart.vue'),
    'public.main.overview': posts,
    'public.main.all-articles': posts,
    'public.main.info_and_help': () => import('./info/PublicInfoAndHelp.vue'),
    'public.main.quiz': quiz,
    'public.main.quiz_question': quizQuestion,
    'public.main.quiz_result': quizResult,
    'home.main.quiz': quiz,
    'home.main.quiz_question': quizQuestion,
    'home.main.quiz_result': quizResult,
  },
  dialogs,
}
