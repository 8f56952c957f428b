import { whenUsed } from '@/ui/modal/whenUsed'

/** For those who are there from the start, and only open a post. */
export const { showArticle } = whenUsed(async () => (await import('./ArticleService')).ArticleService, 'showArticle')
