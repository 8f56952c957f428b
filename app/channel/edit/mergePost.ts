import type { Merging } from '@/ui/modal/saveMerged'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { Article } from '../data/Channel'
import { ContentDataService } from '../data/ContentDataService'
import { noTexts, TEXTS } from './postForm'

/** Whether two people have written the same text: only one of them can stay. */
function haveSameTextsChanged(before: Article, edited: Article, newest: Article) {
  return Object.keys(edited.languages).some((language) => {
    const [old, own, now] = [before, edited, newest].map(({ languages }) => languages[language] ?? noTexts())
    return TEXTS.some((name) => own![name] !== old![name] && now![name] !== old![name] && own![name] !== now![name])
  })
}

export const mergePost = (before: Article): Merging<Article> => ({
  before,
  load: () => withSpinner(() => ContentDataService.loadArticle(before.channelId, before.id)).catch(() => undefined),
  isReplacing: haveSameTextsChanged,
})
