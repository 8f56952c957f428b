import { extend } from 'quasar'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { hasContent as isSeen, withoutEmptyEnd } from '@/chat/composer/draftText'
import type { EditedText } from '@/document/editor/RichTextEditorSettings'
import * as attachedFiles from '@/document/upload/attachedFiles'
import * as keptFiles from '@/document/upload/keptFiles'
import { pickWidePicture } from '@/document/upload/pickPortrait'
import { appEvents } from '@/shell/events'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ArticleService } from '../ArticleService'
import type { ArticleWrapper } from '../ChannelWrapper'
import { findAuthor } from '../data/articleStore'
import * as articleDates from '../data/articleDates'
import { asWritten, shownLists } from '../data/asWritten'
import { findUnsent } from '../data/unsentPosts'
import type { EditArticleParameters, EditArticleResult } from '../dialogs'
import { mergePost } from './mergePost'
import {
  contentOf,
  editedFields,
  hasContent,
  isScheduled,
  keptNameOf,
  newPost,
  noTexts,
  postOf,
  type PostForm,
} from './postForm'
import { usePostFiles, waitingIn } from './usePostFiles'

interface Settings {
  /** The post is written with the short editor. */
  simplePost: boolean
  /** Brings the last words, which the text editors tell a moment later. */
  flush(): Promise<unknown>
}

/** What the full and the short editor of posts have in common. */
export function usePostEditor(
  { channelWrapper, articleWrapper }: EditArticleParameters,
  closeModal: CloseModal<EditArticleResult>,
  { simplePost, flush }: Settings,
) {
  const { channel, backgroundColorLight = '', backgroundColor } = channelWrapper
  const waiting = articleWrapper && findUnsent(articleWrapper.article)
  const opened = articleWrapper && asWritten(articleWrapper, waiting)
  const documents = waiting?.documents ?? opened?.languagesArticleDocuments ?? {}
  TenantConfigurationService.pushThemeColorToStack(backgroundColorLight, backgroundColor)

  const work = useWorkingCopy<PostForm, EditArticleResult>({
    name: 'EditChannelArticleController',
    record: {
      ...(opened?.article ?? newPost(channel)),
      simplePost,
      image: waiting?.image,
      waitingFiles: waitingIn(documents),
    },
    isNew: !articleWrapper?.article.id,
    closeModal,
    plain: editedFields,
    isAdding: () => files.isUploading,
    keep: { name: keptNameOf },
  })
  const post = work.copy
  // A new picture takes the place of the old one, also when it has come from a camera that outlived the app.
  watch(
    () => post.picked,
    (picked) => {
      if (picked)
        Object.assign(post, { image: attachedFiles.attach(picked), picked: undefined, imageDeleted: undefined })
    },
    { immediate: true, flush: 'sync' },
  )
  /** The post as the server has it; a new one has none before it was saved. */
  const stored = shallowRef<ArticleWrapper | undefined>(opened)

  const language = ref(ZvLanguageService.getLanguage())
  const fallback = ZvLanguageService.getFallbackLanguage()
  if (simplePost && !post.languages[language.value]?.contentText && post.languages[fallback]?.contentText)
    language.value = fallback
  post.languages[language.value] ??= noTexts()
  const photoPlace = () => ({ files: work.photoPlace().editor })
  const files = usePostFiles({
    channelWrapper,
    post,
    language: () => language.value,
    photoPlace,
    articleWrapper: opened && { ...opened, languagesArticleDocuments: documents },
  })

  /**
   * The editing goes on with the server's record, and with what was typed. `known` is what the server had of it: the record
   * also holds what others have written meanwhile, which isn't on this screen and would be taken back by the next save.
   */
  function goOnWith(wrapper: ArticleWrapper, known: PostForm) {
    const typed = contentOf(post)
    stored.value = wrapper
    work.saved({ ...wrapper.article, simplePost, ...contentOf(known) })
    Object.assign(post, typed)
  }

  // What was waiting when the editor opened is on the server now.
  appEvents.use('channel:post-sent', ({ post: sent, articleWrapper: now }) => {
    if (sent.cmId !== waiting?.cmId) return
    goOnWith(now, { ...now.article, imageDeleted: undefined })
    if (post.image?.keptAs === waiting.image?.keptAs) post.image = undefined
  })

  async function save(publish: boolean) {
    await flush()
    await work.finish(async (form, before) => {
      const { image } = form
      const unsent = findUnsent(form)
      const isChanged = work.isChanged() || Boolean(unsent)
      const article = postOf(form)
      const saved = await ArticleService.save({
        channelWrapper,
        article,
        originalArticle: isChanged ? undefined : article,
        merging: form.id && isChanged ? mergePost(unsent?.before ?? postOf(before)) : undefined,
        publish,
        image,
        documents: { ...files.all },
        noteStored: work.stored,
      })
      if (saved.done) {
        const now = saved.articleWrapper ?? stored.value
        work.close(
          articleWrapper && now && (isChanged || publish)
            ? { type: 'article_updated', articleWrapper: now }
            : undefined,
        )
      } else if (saved.articleWrapper) {
        files.takeIds(form)
        goOnWith(saved.articleWrapper, { ...form, imageDeleted: undefined })
        if (!saved.imageFailed) Object.assign(post, { image: undefined, imageDeleted: undefined })
      } else if (saved.publishedAt) {
        const { publishedAt } = saved
        Object.assign(post, {
          published: true,
          publishedAt,
          scheduledEnabled: false,
          publishedScheduledStart: undefined,
        })
      }
      return undefined
    })
  }

  /** Withdraws the post. What was typed and not saved stays on screen. */
  async function unpublish() {
    await flush()
    await work.finish(async (_form, before) => {
      const articleWrapper = await ArticleService.unpublish(channelWrapper, stored.value!)
      if (!articleWrapper) return undefined
      if (!work.isChanged()) return { type: 'article_updated', articleWrapper }
      goOnWith(articleWrapper, before)
      return undefined
    })
  }

  const deletePost = () =>
    work.finish(async () =>
      (await ArticleService.deleteArticle(channelWrapper, stored.value!)) ? { type: 'article_deleted' } : undefined,
    )

  const imageUrl = computed(() => {
    if (post.image) return keptFiles.addressOf(post.image.keptAs!)
    return post.imageDeleted ? undefined : stored.value?.imageUrl
  })

  async function pickImage(clickEvent: Event) {
    const picked = await pickWidePicture(clickEvent, work.photoPlace())
    if (picked) post.picked = picked
  }

  /** Shows the post as readers will see it. The preview gets a copy, with which it may do what it likes. */
  async function preview() {
    await flush()
    const smallProfile = stored.value?.smallProfile ?? (await findAuthor(post.authorUserId))
    const shown = extend<ArticleWrapper>(
      true,
      {},
      { article: postOf(post), languagesArticleDocuments: shownLists(files.all) },
    )
    const dialog = ZvModalService.showChannelArticle({
      channelWrapper,
      articleWrapper: reactive({ ...shown, imageUrl: imageUrl.value, smallProfile }),
      isPreview: true,
    })
    await openDialog(dialog)
  }

  const isDated = computed(() => isScheduled(post) || articleDates.isAhead(post))

  return reactive({
    post,
    channelWrapper,
    files,
    language,
    texts: computed(() => post.languages[language.value] ?? noTexts()),
    isNew: computed(() => !post.id),
    isDated,
    isScheduled: computed(() => isScheduled(post)),
    canSave: computed(() => !files.isUploading && hasContent(post, language.value)),
    imageUrl,
    pickImage,
    removeImage: () =>
      Object.assign(post, { image: undefined, imageDeleted: Boolean(post.lastModifiedImage) || undefined }),
    addLanguage(added: string) {
      post.languages[added] = noTexts()
      post.languagesDocumentGalleryIds[added] = []
      post.languagesDocumentEmbeddedGalleryIds[added] = []
    },
    removeLanguage(removed: string) {
      delete post.languages[removed]
      delete post.languagesDocumentGalleryIds[removed]
      delete post.languagesDocumentEmbeddedGalleryIds[removed]
      delete files.all[removed]
    },
    /** A text that comes late, of a language that was removed, is not wanted any more. */
    write(written: string, { optionalTitle, content, embeddedGalleryIds }: EditedText) {
      const texts = post.languages[written]
      if (!texts) return
      texts.contentText = isSeen(content) ? withoutEmptyEnd(content) : ''
      if (optionalTitle !== undefined) texts.heading = optionalTitle
      post.languagesDocumentEmbeddedGalleryIds[written] = embeddedGalleryIds
    },
    /** The button in the title bar: saves what is out or waits for its date, and brings out or plans all else. */
    saveOrPublish: () => save(!(post.published || isScheduled(post))),
    save: () => save(false),
    publish: () => save(true),
    unpublish,
    deletePost,
    preview,
    async cancel() {
      await flush()
      work.cancel()
    },
  })
}
export type PostEditor = ReturnType<typeof usePostEditor>
