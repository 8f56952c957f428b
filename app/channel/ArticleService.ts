import { is } from 'quasar'
import { NavigationService } from '@/navigation/NavigationService'
import { noticeText } from '@/notification/noticeText'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { serverClock } from '@/shell/http/serverClock'
import { t, type TextKey, type KeyUnder } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import type { Id, Iso } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { isInUse } from '@/tenant/inUse'
import { paragraphs } from '@/ui/modal/markupText'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { saveMerged } from '@/ui/modal/saveMerged'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { unlessLeft } from '@/ui/modal/unlessLeft'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { shortName } from '@/ui/utilities/shortened'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { PermissionService } from '@/user/roles/PermissionService'
import type { ArticleWrapper, ChannelWrapper } from './ChannelWrapper'
import type { ShowArticleParameters } from './dialogs'
import type { Article } from './data/Channel'
import * as articleDates from './data/articleDates'
import { dropIfGone, tellArticleIsGone } from './data/articleGone'
import * as articleSaving from './data/articleSaving'
import type { SavedArticle } from './data/articleSaving'
import { commentSending } from './data/commentSending'
import { failureKeys } from './data/articleTexts'
import { ChannelCacheService } from './data/ChannelCacheService'
import { hasStill } from './data/channelCache'
import { isWriter, mayManage, mayShowToVisitors } from './data/channelRules'
import type { PostMerging } from './edit/mergePost'
import { postSending, type PostToSend } from './data/postSending'
import { findUnsent, type UnsentPost } from './data/unsentPosts'

const MOST_PINNED = 3
const HIGHLIGHT_DAYS = 3
const HIGHLIGHT_ENDS = 18
const LONG_NOTICE = { showTime: 3000 }

interface ArticleToSave extends Pick<UnsentPost, 'image' | 'documents'> {
  channelWrapper: ChannelWrapper
  /** The editor's copy; without an id it is new. */
  article: Article
  /** As it was when the editor opened: unchanged posts aren't sent. */
  originalArticle?: Article
  publish?: boolean
  /** Of one that others can have changed meanwhile. */
  merging?: PostMerging
  /** Hears whether the post is stored here until the server has it. */
  noteStored?(isStored: boolean): void
}

const planned = (article: Article) => articleDates.read(article, 'publishedScheduledStart')

/* Questions */

const notificationLine = ({ notificationTypes: types }: Article) =>
  noticeText({ push: types.includes('PUSH'), email: types.includes('EMAIL') })

/** Says whether visitors will see it: nothing where there are none, or where it is nobody's question. */
function visitorsLine({ publicEnabled }: Article) {
  if (!isInUse('publicArea') || !(publicEnabled || mayShowToVisitors())) return []
  return [t(`channel.popup.body.publish_post.${publicEnabled ? 'for_visitors' : 'not_for_visitors'}`)]
}

const planLine = (start: Date) =>
  `${t('channel.label.schedule_publication.publish.selected_date')}: ${ZvDateFormatService.formatDateAndTime(start, true)}`

/** Asks before a post comes out. One whose date has passed comes out at once, like one without a date. */
function askToPublish({ name }: ChannelWrapper, article: Article) {
  const start = planned(article)
  const place = name ? [t('channel.popup.body.publish_post.in_channel', { channelName: shortName(name) })] : []
  const isPlanned = start && articleDates.isAhead(article)
  const kind = isPlanned ? 'publish_post_scheduled' : 'publish_post'
  return ZvPopupService.confirm(
    t(`channel.popup.title.${kind}`),
    paragraphs(...place, ...(isPlanned ? [planLine(start)] : []), notificationLine(article), ...visitorsLine(article)),
    t(`channel.button.${kind}`),
  )
}

/** A post that would be withdrawn as soon as it is out reaches nobody. True when the user has been told so. */
function tellIfOverAtOnce(article: Article) {
  const [start, end] = [planned(article), articleDates.read(article, 'publishedScheduledEnd')]
  const outAt = Math.max(serverClock.now(), start?.getTime() ?? 0)
  if (article.published || !end || end.getTime() > outAt) return false
  const [body, title] = failureKeys('post_ends_too_early')
  void ZvPopupService.alert(t(title), t(body))
  return true
}

/* Publishing and saving */

type Change = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, isOn: boolean) => Promise<ArticleWrapper>

interface Telling {
  success?(changed: Article): void
  failure?: true | [body: TextKey, title: TextKey]
  /** Who may do it in a channel, if not all its readers. */
  right?(channelWrapper: ChannelWrapper): boolean
}

/** Switches something about a post, with a spinner, and tells how it went. Gives nothing when it failed. */
async function attempt(
  change: Change,
  channelWrapper: ChannelWrapper,
  articleWrapper: ArticleWrapper,
  isOn: boolean,
  { success = () => NotificationFactory.success(), failure = true, right = () => true }: Telling = {},
) {
  try {
    const changed = await withSpinner(() => change(channelWrapper, articleWrapper, isOn))
    success(changed.article)
    return changed
  } catch (error) {
    if (dropIfGone(error, channelWrapper, articleWrapper.article.id)) return undefined
    if (!(await tellIfImpossible(error, () => hasStill(right, channelWrapper), NOTHING_WRITTEN)))
      reportFailure(error, 'ArticleService: Error changing a post', { tell: failure })
    return undefined
  }
}

/** Brings out a post that the server has as it is to be. */
const publishNow = (channelWrapper: ChannelWrapper, { article }: ArticleWrapper) =>
  articleSaving.saveArticle(channelWrapper, { article, isSaved: true, publishes: true })

async function publish(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const { article } = findUnsent(articleWrapper.article) ?? articleWrapper
  if (tellIfOverAtOnce(article)) return undefined
  if (!(await askToPublish(channelWrapper, article))) return undefined
  const answer = await publishNow(channelWrapper, articleWrapper).catch(() => undefined) // the user has been told
  return answer?.done ? answer.articleWrapper : undefined
}

const withdraw = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) =>
  attempt(ChannelCacheService.publishArticle, channelWrapper, articleWrapper, false, {
    failure: failureKeys('unpublish_post_error'),
    right: isWriter,
  })

async function unpublish(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const isWanted = await ZvPopupService.confirm(
    t('channel.popup.title.unpublish_post'),
    '',
    t('channel.button.unpublish_post'),
  )
  return isWanted ? withdraw(channelWrapper, articleWrapper) : undefined
}

/** Only a withdrawn post can wait for a new date. True when it is withdrawn. */
async function withdrawUntil(start: Date, channelWrapper: ChannelWrapper, article: Article) {
  const isWanted = await ZvPopupService.confirm(
    t('channel.popup.title.post_already_published'),
    paragraphs(t('channel.popup.body.post_already_published'), planLine(start), notificationLine(article)),
    t('channel.button.unpublish_post'),
  )
  return isWanted ? Boolean(await withdraw(channelWrapper, { article, languagesArticleDocuments: {} })) : undefined
}

/** Saves what an editor holds, and publishes it when that is wanted. The short editor's posts come out without a question. */
async function save({ publish = false, article, merging, ...rest }: ArticleToSave): Promise<SavedArticle> {
  const start = planned(article)
  const isDateNew = start && !is.deepEqual(article.publishedScheduledStart, merging?.before.publishedScheduledStart)
  const isPlanned = isDateNew && (publish || article.scheduledEnabled)
  let publishes = publish
  let publishedAt: Iso | undefined

  function confirm(merged: Article) {
    const isOutMeanwhile = merged.published && !article.published
    const comesTooLate = isOutMeanwhile && isPlanned && start.getTime() > serverClock.now()
    // Whoever gives a post a new date counts on it, also when somebody has ended the old plan.
    if (isPlanned) publishes ||= !merged.scheduledEnabled
    const next = comesTooLate ? { ...merged, published: false } : merged
    if ((publishes || next.scheduledEnabled) && tellIfOverAtOnce(next)) return Promise.resolve(false)
    if (comesTooLate)
      return withdrawUntil(start, rest.channelWrapper, merged).then((isWithdrawn) => {
        if (isWithdrawn === undefined) ({ publishedAt } = merged)
        return Boolean(isWithdrawn)
      })
    if (isOutMeanwhile) return PermissionService.showReallySaveDialog()
    return publishes && !merged.simplePost ? askToPublish(rest.channelWrapper, merged) : undefined
  }
  let newest: Article | false | undefined
  const load = merging && (async () => (newest = await merging.load()))
  const send = (merged: Article) => {
    const before = newest || merging?.before
    const state = { isMerged: Boolean(newest), isOutOfReach: merging?.isOutOfReach() }
    return saveAndPublish({ ...rest, ...state, article: merged, publishes, before })
  }
  const saving = saveMerged<Article, SavedArticle>({ ...merging, load, edited: article, confirm, send })
  return (await saving.catch(() => undefined)) ?? { done: false, publishedAt } // the user has been told
}

type Saving = Omit<ArticleToSave, 'publish' | 'merging'> & Omit<PostToSend, 'channelId'>

async function saveAndPublish({ channelWrapper, originalArticle, noteStored, ...post }: Saving): Promise<SavedArticle> {
  const { article, image, publishes } = post
  const held = ChannelCacheService.findArticle(article.id)
  const isChanged = !held || image || article.imageDeleted || !is.deepEqual(article, originalArticle)
  if (isChanged) return articleSaving.saveArticle(channelWrapper, post, noteStored)
  return publishes ? publishNow(channelWrapper, held) : { done: true, articleWrapper: held }
}

const askToDelete = () =>
  ZvPopupService.confirmDeletion(t('channel.popup.title.delete_post'), t('channel.popup.body.delete_post'))

/** True when it is deleted. */
async function deleteArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  if (!(await askToDelete())) return false
  return articleSaving.deleteArticle(channelWrapper, articleWrapper).then(
    () => true,
    () => false, // the user has been told
  )
}

/** Lets the writer think better of what the server doesn't have yet: a new post, or changes. */
async function dropUnsent(post: UnsentPost) {
  const drop = () => postSending.drop(post)
  if (post.article.id) ZvActionSheetService.showConfirmCancelActionSheet(drop)
  else if (await askToDelete()) drop()
}

/* Marks */

type Mark = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) => Promise<ArticleWrapper | undefined>

/** `mayEdit`: the user writes in the channel or has written the post. */
const forEditors =
  (mark: Mark) => async (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, mayEdit: boolean) =>
    mayEdit || UserService.hasRoleAdmin() ? mark(channelWrapper, articleWrapper) : undefined

async function pin(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const pins = !articleWrapper.article.pinEnabled
  // Whoever comes from another screen may not have the channel's posts yet, of which the pinned ones stand first.
  if (pins && !channelWrapper.articlesMetaData.articleWrappers)
    await withSpinner(() => ChannelCacheService.refreshChannelArticles(channelWrapper))
  const pinned = channelWrapper.articlesMetaData.articleWrappers?.filter(({ article }) => article.pinEnabled) ?? []
  if (pins && pinned.length >= MOST_PINNED) {
    const [body, title] = failureKeys('too_many_posts_are_already_pinned')
    void ZvPopupService.alert(t(title), t(body))
    return undefined
  }
  return attempt(ChannelCacheService.pinArticle, channelWrapper, articleWrapper, pins, {
    success: () => tell(pins ? 'pinned_to_top' : 'unpinned'),
    right: mayManage,
  })
}

const tell = (name: KeyUnder<'channel.notification.message'> & KeyUnder<'channel.notification.subject'>) =>
  NotificationFactory.success(
    t(`channel.notification.message.${name}`),
    t(`channel.notification.subject.${name}`),
    LONG_NOTICE,
  )

function highlight(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const { article } = articleWrapper
  const highlights = !article.accentuateEnabled
  const end = articleDates.write(article, endOfHighlight(planned(article)))
  const change: Change = (...post) => ChannelCacheService.highlightArticle(...post, end)
  const success = ({ published }: Article) =>
    published && highlights
      ? NotificationFactory.success(t('channel.label.highlight_success_message'), undefined, LONG_NOTICE)
      : NotificationFactory.success()
  return attempt(change, channelWrapper, articleWrapper, highlights, { success, right: mayManage })
}

const markAsImportant = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) =>
  attempt(
    ChannelCacheService.markArticleAsImportant,
    channelWrapper,
    articleWrapper,
    !articleWrapper.article.importantEnabled,
    { right: mayManage },
  )

const setPublic = (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper, isPublic: boolean) =>
  attempt(ChannelCacheService.makeArticlePublic, channelWrapper, articleWrapper, isPublic, {
    right: UserService.hasRoleAdmin,
  })

async function makeArticlePublic(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const lines = [t('channel.popup.body.make_post_public')]
  if (!articleWrapper.article.published) lines.push(t('channel.popup.body.make_post_public_draft_addition'))
  const isWanted = await ZvPopupService.confirm(
    t('channel.popup.title.make_post_public'),
    paragraphs(...lines),
    t('channel.button.make_post_public'),
  )
  return isWanted ? setPublic(channelWrapper, articleWrapper, true) : undefined
}

/** Switches whether the user hears of new comments. */
function subscribeOrUnsubscribeArticle(channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) {
  const subscribes = !articleWrapper.article.notificationActive
  const change: Change = async (...post) => {
    const answer = await ChannelCacheService.subscribeArticle(...post)
    if (answer.article.notificationActive !== subscribes) throw new Error('The server has not changed the subscription')
    return answer
  }
  const success = () => tell(subscribes ? 'post_subscribed' : 'post_unsubscribed')
  return attempt(change, channelWrapper, articleWrapper, subscribes, { success })
}

/** Some days from now on, or from the start of a post that comes out later. */
function endOfHighlight(start?: Date) {
  const end = new Date(Math.max(Date.now(), Number(start ?? 0)))
  end.setDate(end.getDate() + HIGHLIGHT_DAYS)
  end.setHours(HIGHLIGHT_ENDS, 0, 0, 0)
  return end
}

/* Opening */

type Opening = Pick<ShowArticleParameters, 'scrolltoLastComment' | 'showChannelNameInHeader' | 'showForPublicArea'>

async function findArticle(channelId: Id, articleId: Id) {
  const channelWrapper = await ChannelCacheService.getOrLoadChannelWrapper(channelId)
  if (!channelWrapper) return 'no channel' as const
  const held = ChannelCacheService.findArticle(articleId)
  const articleWrapper =
    held?.article.published && held.article.channelId === channelId
      ? held
      : await ChannelCacheService.loadArticle(channelWrapper, articleId)
  return { channelWrapper, articleWrapper }
}

/** Takes a post that can't be shown out of the address. */
function cleanAddress() {
  const { articleId, ...query } = router.currentRoute.value.query
  if (articleId) void router.replace({ query })
}

/** Refuses a post whose channel isn't one of the user's: it may well be there for others. Its empty screen is left. */
function refusePostOf(channelId: Id) {
  void ZvPopupService.alert(t('channel.popup.title.post_not_accessible'), t('channel.popup.body.post_not_accessible'))
  if (router.currentRoute.value.params.channelId === channelId) NavigationService.leaveLostPlace(channelId)
}

/** Of several posts that are asked for at once only the last one opens. */
let latestWish: symbol | undefined

/**
 * Opens a post from anywhere. Resolves when its dialog has closed, or the user has been told that there is nothing to
 * see.
 */
async function showArticle(channelId: Id, articleId: Id, opening: Opening = {}) {
  const wish = (latestWish = Symbol(articleId))
  const opened = await unlessLeft(withSpinner(() => findArticle(channelId, articleId))).catch((error: unknown) => {
    if (ServerErrorService.notFound(error)) return { loaded: undefined }
    reportFailure(error, 'ArticleService: Error opening a post', { tell: true })
    return { loaded: 'failed' } as const
  })
  if (!opened || wish !== latestWish) return
  const found = opened.loaded
  if (typeof found === 'object') {
    const dialog = ZvModalService.showChannelArticle({ ...found, ...opening })
    return void (await openDialog(dialog))
  }
  const isGivenBack = found !== 'failed' && commentSending.giveBackAt(articleId)
  if (found === 'no channel') return refusePostOf(channelId)
  cleanAddress()
  if (!found && !isGivenBack) tellArticleIsGone()
}

/**
 * What can be done with a post: asks where it has to, does it and tells how it went. Nothing here rejects; nothing comes
 * back when the user said no or was told of a failure.
 */
export const ArticleService = {
  publish,
  unpublish,
  save,
  deleteArticle,
  dropUnsent,
  pinToTop: forEditors(pin),
  highlight: forEditors(highlight),
  markAsImportant: forEditors(markAsImportant),
  makeArticlePublic,
  makeArticlePrivate: (channelWrapper: ChannelWrapper, articleWrapper: ArticleWrapper) =>
    setPublic(channelWrapper, articleWrapper, false),
  subscribeOrUnsubscribeArticle,
  printArticle: ZvUtilsService.printModal,
  endOfHighlight,
  showArticle,
  refusePostOf,
}
