import { mergeRecords } from '@/tenant/mergeChanges'
import { askToReplaceText } from '@/ui/modal/askToReplaceText'
import { withSpinner } from '@/ui/modal/withSpinner'
import { PermissionService } from '@/user/roles/PermissionService'
import type { Article, ArticleLanguage } from '../data/Channel'
import { ContentDataService } from '../data/ContentDataService'
import { noTexts } from './postForm'

interface Versions {
  before: Article
  edited: Article
  newest: Article
}

/** Two people have written the same text: only one of them can stay. */
function haveSameTextsChanged({ before, edited, newest }: Versions) {
  const fields: (keyof ArticleLanguage)[] = ['heading', 'subHeading', 'teaserText', 'contentText']
  return Object.keys(edited.languages).some((language) => {
    const [old, own, now] = [before, edited, newest].map(({ languages }) => languages[language] ?? noTexts())
    return fields.some((name) => own![name] !== old![name] && now![name] !== old![name] && own![name] !== now![name])
  })
}

/**
 * The server takes a post as a whole: it gets the newest one with what was edited. Nothing when the user doesn't want to
 * write over the text of somebody else, or has changed a draft that everybody reads by now. To be called again after a
 * question: what was decided the first time isn't asked again.
 */
export const createPostMerge = (before: Article, publish: boolean) => async (edited: Article) => {
  const load = () => ContentDataService.loadArticle(edited.channelId, edited.id)
  const newest = await withSpinner(load).catch(() => undefined) // what is wrong is told by the save that follows
  if (!newest) return edited
  const versions = { before, edited, newest }
  if (haveSameTextsChanged(versions) && !(await askToReplaceText())) return undefined
  const hasComeOut = newest.published && !before.published
  if (hasComeOut && !publish && !(await PermissionService.showReallySaveDialog())) return undefined
  const merged = mergeRecords(before, edited, newest)
  before = newest
  return merged
}
