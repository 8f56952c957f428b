/*
 * Supplies what a save needs to merge an edited post with the server's newest record: the base, a
 * way to load that record, and the rule for when one text would replace another. A flag shared by
 * the loader and `isOutOfReach` remembers a lost line, so that question has an answer only after
 * loading.
 */
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { inTime } from '@/shell/outbox/inTime'
import type { Merging } from '@/ui/modal/saveMerged'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { Article } from '../data/Channel'
import { ContentDataService } from '../data/ContentDataService'
import { noTexts, TEXTS } from './postForm'

/** Whether two people have written the same text: only one of them can stay. */
export function haveSameTextsChanged(before: Article, edited: Article, newest: Article) {
  return Object.keys(edited.languages).some((language) => {
    const [old, own, now] = [before, edited, newest].map(({ languages }) => languages[language] ?? noTexts())
    // With the old text A, own B and newest C clash. B on both sides doesn't, nor does a text that
    // only one side changed.
    return TEXTS.some((name) => own![name] !== old![name] && now![name] !== old![name] && own![name] !== now![name])
  })
}

export interface PostMerging extends Merging<Article> {
  /** There is no line: the post waits for one, and is merged then. */
  isOutOfReach(): boolean
}

export function mergePost(before: Article): PostMerging {
  let isOutOfReach = false
  async function load() {
    // Once out of reach, this object doesn't try again; a later attempt needs a new `mergePost`.
    if (isOutOfReach) return undefined
    const loading = ContentDataService.loadArticle(before.channelId, before.id).catch((error: unknown) => {
      // A failure becomes null, because undefined from `inTime` counts as no line below. Only a
      // passing error sets the flag here.
      isOutOfReach = ServerErrorService.isPassing(error)
      return null
    })
    const newest = await withSpinner(() => inTime(loading))
    isOutOfReach ||= newest === undefined
    return newest ?? undefined
  }
  return { before, load, isReplacing: haveSameTextsChanged, isOutOfReach: () => isOutOfReach }
}
