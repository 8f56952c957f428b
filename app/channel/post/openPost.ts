import { placeLink } from '@/ui/blocks/placeLink'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { loadPublicDocuments } from '../data/publicArticle'
import type { Article } from '../data/Channel'
import type { ShowArticleParameters } from '../dialogs'

export type PostOpening = Pick<ShowArticleParameters, 'scrolltoLastComment' | 'showFooterTextArea'>

/** Opens a post that is on screen. */
export function openPost(parameters: ShowArticleParameters) {
  if (parameters.showForPublicArea) loadPublicDocuments(parameters.articleWrapper)
  return openDialog(ZvModalService.showChannelArticle(parameters))
}

/** What makes an element a link to a post, for other tabs. One that the server doesn't have yet has none. */
export const postLink = ({ channelId, id }: Article) =>
  id ? placeLink({ path: '/publiclink', query: { channelId, articleId: id } }) : undefined

/**
 * Whether a click on a card means the post: not a link or another button in it, nor a text that is being selected. A mouse that
 * slips marks a letter or two.
 */
export const isForPost = ({ target }: Event) =>
  !(target as Element).closest('a:not(.zv-post-opener), button, video, [role=button]:not(.zv-post-opener)') &&
  String(getSelection() ?? '').length < 3
