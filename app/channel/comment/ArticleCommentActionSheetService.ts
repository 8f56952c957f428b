/*
 * Shows the menu of a comment and carries out what is chosen there. Which entries appear depends
 * on who wrote the comment, on the user's rights in the channel and on whether there is any text
 * to copy. Deleting asks first, then runs with a progress display, and tells the caller only after
 * it has succeeded.
 */
import { popupTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { succeeds } from '@/shell/succeeds'
import { openDialog } from '@/ui/modal/openDialog'
import { showActions } from '@/ui/modal/showActions'
import { withProgress } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { copiedText } from '@/chat/message/copiedText'
import { shortened } from '@/ui/utilities/shortened'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import { ChannelCacheService } from '../data/ChannelCacheService'
import { plainText } from '../data/articleTexts'
import { mayManage } from '../data/channelRules'

export interface CommentPlace {
  channelWrapper: ChannelWrapper
  articleWrapper: ArticleWrapper
  commentWrapper: CommentWrapper
}

const LONGEST_TITLE = 100

const editComment = (place: CommentPlace) => openDialog(ZvModalService.showEditComment(place))

/**
 * Exported by itself, so the same question can be asked where a comment is deleted without this
 * menu.
 */
export const askToDelete = () => ZvPopupService.confirmDeletion(...popupTexts('channel.popup', 'delete_post_comment'))

async function deleteComment({ channelWrapper, articleWrapper, commentWrapper }: CommentPlace, deleted: () => void) {
  if (!(await askToDelete())) return
  // Wrapped in a function so that deleting begins only when `withProgress` calls it. `succeeds`
  // turns the outcome into a plain yes or no for the check below.
  const remove = () =>
    succeeds(ChannelCacheService.deleteArticleComment(channelWrapper, articleWrapper, commentWrapper))
  if (await withProgress('delete', remove)) deleted() // else the user has been told
}

/** The menu of a comment: everybody can copy it, its writer changes it, owners and administrators delete it too. */
function showActionSheet(place: CommentPlace, deleted: () => void, event?: Event) {
  const { comment } = place.commentWrapper
  const isOwn = comment.authorUserId === UserService.getUserId()
  // Managing the channel allows deleting the comments of others but not rewriting them; editing
  // hangs on `isOwn` alone.
  const mayDelete = isOwn || mayManage(place.channelWrapper)
  // Empty for a comment without words, such as one with just a picture: the menu then has no title
  // and no entry for copying.
  const text = plainText(comment.text)
  return showActions(
    shortened(text, LONGEST_TITLE, '...') || undefined,
    [
      Boolean(text) && {
        text: t('channel.asbutton.comment.copy_text'),
        icon: 'copySmall',
        // Copies from the full comment, not from the title, which is cut at `LONGEST_TITLE`.
        run: () => ZvUtilsService.copyTextToClipboard(copiedText(comment.text)),
      },
      isOwn && { text: t('channel.label.edit_comment'), icon: 'edit', run: () => editComment(place) },
      mayDelete && {
        text: t('channel.asbutton.comment.delete_comment'),
        icon: 'delete',
        isNegative: true,
        // `deleted` is handed on and not called here, as the user may still say no or the server
        // may fail.
        run: () => deleteComment(place, deleted),
      },
    ],
    event,
  )
}

export const ArticleCommentActionSheetService = { showActionSheet }
