/*
 * Mounts the editor beside a button, a second input and a view of the stored text, and puts its
 * controls on `window` for a script to drive. Setting `state.isShown` mounts the editor. Its
 * changed text lands in `state.text`, which the view below is drawn from, and the events handled
 * here leave a word in `told` in the order they come. The two upload functions are replaced by
 * ones that refuse.
 */
import { createApp, h, shallowReactive } from 'vue'
import { Dark, Quasar } from 'quasar'
import '../../../../styles/all.css'
import '../../../../styles/theme.css'
import '../../../../styles/dialogs.css'
import { BASE_CONFIG, Config } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { appEvents } from '@/shell/events'
import { AuthDataService } from '@/shell/session/AuthDataService'
import { UserService } from '@/shell/session/UserService'
import { showToast, shownToasts } from '@/ui/notices/toasts'
import { EmojiService } from '../../emoji/EmojiService'
import UserText from '@/ui/html/UserText.vue'
import RichTextEditor from '../RichTextEditor.vue'
import type { EditedText, RichTextEditorSettings } from '../RichTextEditorSettings'
import { RichTextEditorService } from '../RichTextEditorService'
import { textPictures } from '../textPictures'
import { UploadDocumentService } from '../../upload/UploadDocumentService'

/** The editor on a page of its own, with the stored text shown below it unless the editor fills the screen. */
const settings = shallowReactive<RichTextEditorSettings>({ showToolbar: true })
/**
 * Shallow: a new `text` redraws the view, a change inside the old one does not.
 */
const state = shallowReactive({ isShown: false, text: undefined as EditedText | undefined })
const told: string[] = []
/**
 * Vue hands over null when the editor goes, so `flush` below does nothing then.
 */
let editor: { flush(): Promise<void> } | null = null

const tell = (name: string) => () => void told.push(name)
createApp(() => [
  state.isShown &&
    h(RichTextEditor, {
      ...(settings as RichTextEditorSettings),
      ref: (instance) => void (editor = instance as typeof editor),
      onContentChanged: (text: EditedText) => {
        told.push('changed')
        state.text = text
      },
      onContentDirty: tell('dirty'),
      onUploading: (isRunning: boolean) => void told.push(isRunning ? 'start' : 'end'),
      onEnterPressed: tell('enter'),
      onEditorIsReady: tell('ready'),
      onFileDropAndClipboardInput: (files: File[]) => void told.push(`files ${files.map(({ name }) => name).join()}`),
    }),
  h('button', { id: 'emoji', onClick: () => void EmojiService.toggleEmojiPickerOnClick('emoji') }, 'Emoji'),
  h('input', { id: 'other', 'aria-label': 'Other' }),
  !settings.fullScreenEditor &&
    h(UserText, { id: 'shown', html: state.text?.content, embeddedType: settings.embeddedType }),
])
  .use(Quasar)
  .mount('#app')

Config.startupCompleted = true
Config.isMobileOrTablet = matchMedia('(pointer: coarse)').matches
/**
 * Rejected only when asked: a promise rejected at load would be reported as unhandled.
 */
const notThere = () => ({ done: Promise.reject(new Error('refused')) })
Object.assign(UploadDocumentService, { addChannelDocumentOnBrowser: notThere, addFormDocumentOnBrowser: notThere })
textPictures.start()

const tools = {
  BASE_CONFIG,
  settings,
  state,
  told,
  pictureStore: UploadDocumentService,
  appEvents,
  // Looks up `editor` at each call, as it is still null when this object is made.
  flush: () => editor?.flush(),
  Dark,
  ZvLanguageService,
  AuthDataService,
  UserService,
  RichTextEditorService,
  showToast,
  shownToasts,
}
// Comes last, so a script that waits for `settings` on `window` finds the rest of the page set up.
Object.assign(window, tools)
declare global {
  interface Window extends Record<keyof typeof tools, any> {}
}
