import '@/ui/keyboard/editorEvents'
import type { Picker } from 'emoji-picker-element'
import { backEntry } from '@/shell/backEntry'
import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { RichTextEditorService } from '../editor/RichTextEditorService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { letNewsWait } from '@/ui/notices/toasts'

/** The newest version of emojis that is offered: later ones are missing on many devices. */
const NEWEST_VERSION = 11
const GAP = 8
/** In pixels: with less room above, the emojis open below. */
const LOWEST = 200

/** The emoji pickers, one for each language. */
const pickers = new Map<string, Promise<Picker>>()
let shown: Picker | undefined
/** The button that opened the picker last: its editor gets the emojis. */
let buttonId = ''
/** What is being written stays in sight below the emojis; without it the button does. */
let field: Element | undefined
let sizes: ResizeObserver | undefined

async function create() {
  const isGerman = ZvLanguageService.getLanguage() === 'de'
  const [{ Picker }, { default: dataSource }, { default: texts }] = await Promise.all([
    import('emoji-picker-element'),
    // From our own server.
    isGerman
      ? import('emoji-picker-element-data/de/cldr/data.json?url')
      : import('emoji-picker-element-data/en/cldr/data.json?url'),
    isGerman ? import('emoji-picker-element/i18n/de') : import('emoji-picker-element/i18n/en'),
    import('./emojiPicker.css'),
  ])
  const label = (name: KeyUnder<'emoji-picker.label'>) => t(`emoji-picker.label.${name}`)
  const created = new Picker({
    dataSource,
    locale: isGerman ? 'de' : 'en',
    emojiVersion: NEWEST_VERSION,
    i18n: {
      ...texts,
      searchLabel: label('search_emojis'),
      favoritesLabel: label('recent_emojis'),
      categories: {
        ...texts.categories,
        'smileys-emotion': label('smileys_and_emotion'),
        'people-body': label('people_and_body'),
        'animals-nature': label('animals_and_nature'),
        'food-drink': label('food_and_drink'),
        activities: label('activities'),
        'travel-places': label('travel_and_places'),
        objects: label('objects'),
        symbols: label('symbols'),
        flags: label('flags'),
      },
    },
  })
  created.className = 'zv-emoji-picker'
  created.addEventListener('emoji-click', ({ detail: { unicode: emoji } }) => {
    if (!emoji) return
    // Whoever uses the mouse writes on after it: keys would choose the emoji again. On phones the keyboard would cover the others.
    const isByKey = created.shadowRoot?.activeElement?.matches(':focus-visible')
    setTimeout(() => {
      appEvents.send('emoji-selected', { emoji, emojiButtonElementId: buttonId })
      if (!isByKey && !Config.isMobileOrTablet) RichTextEditorService.focusRichTextEditor()
    })
  })
  appEvents.on('rich-text-editor-clicked', hide)
  // A refused step was the browser's back button, which closes the emojis by itself.
  router.afterEach((_to, _from, failure) => {
    if (!failure) remove()
  })
  return created
}

/** Above the field, in line with the start of the button, and always on the screen. */
function place(element: HTMLElement, button: HTMLElement) {
  const { bottom, left } = button.getBoundingClientRect()
  const end = (field ?? button).getBoundingClientRect().top - GAP
  const isAbove = end - GAP >= LOWEST
  element.style.maxHeight = isAbove ? `${end - GAP}px` : ''
  const { offsetWidth, offsetHeight } = element
  const below = Math.min(bottom + GAP, innerHeight - GAP - offsetHeight)
  element.style.top = `${Math.max(GAP, isAbove ? end - offsetHeight : below)}px`
  element.style.left = `${Math.max(GAP, Math.min(left, innerWidth - GAP - offsetWidth))}px`
}

function clickedElsewhere({ target }: Event) {
  if (target instanceof Element && !target.closest(`.zv-emoji-picker, #${CSS.escape(buttonId)}`)) hide()
}

/** Follows the phone's keyboard: it opens for a search among the emojis, and closes when they open. */
function placeAgain() {
  const button = document.getElementById(buttonId)
  if (shown && button) place(shown, button)
}

/** A text that grows takes its room from the lower end: the list of emojis doesn't move away under a finger. */
function followField() {
  if (!shown?.isConnected) return remove() // a closed dialog has taken it along
  if (!field) return
  const { top, height } = shown.getBoundingClientRect()
  const room = field.getBoundingClientRect().top - GAP - top
  if (room >= LOWEST && room < height) shown.style.maxHeight = `${room}px`
  else placeAgain()
}

function pressed(event: KeyboardEvent) {
  // What was written is sent then, and would come up below the emojis.
  if (event.key === 'Enter' && !event.shiftKey && (event.target as HTMLElement).isContentEditable) remove()
  if (event.key !== 'Escape') return
  event.stopPropagation()
  hide()
}

function remove() {
  document.removeEventListener('keydown', pressed, true)
  sizes?.disconnect()
  shown?.remove()
  shown = undefined
  letNewsWait(false)
  window.removeEventListener('resize', placeAgain)
  document.removeEventListener('pointerdown', clickedElsewhere, true)
}

function hide() {
  if (!shown) return
  remove()
  RichTextEditorService.focusRichTextEditor()
}

function show(element: Picker, button: HTMLElement) {
  shown = element
  // The emojis lie within the dialog, which keeps the focus to itself.
  const parent = button.closest('.q-dialog__inner') ?? document.body
  parent.append(element)
  place(element, button)
  letNewsWait(true)
  sizes = new ResizeObserver(followField)
  for (const part of [parent, field]) if (part) sizes.observe(part)
  window.addEventListener('resize', placeAgain)
  document.addEventListener('keydown', pressed, true)
  document.addEventListener('pointerdown', clickedElsewhere, true)
  backEntry.hold()
  // On phones the keyboard would cover the emojis.
  if (!Config.isMobileOrTablet) element.shadowRoot?.querySelector('input')?.focus()
}

/** Opens the emojis at a button, or closes them. Devices have them on their keyboard. */
async function toggleEmojiPickerOnClick(elementId: string, writtenIn?: Element | null) {
  if (!Config.IsBuildTargetBrowser) return
  buttonId = elementId
  field = writtenIn ?? undefined
  const language = ZvLanguageService.getLanguage()
  const picker = pickers.get(language) ?? create()
  pickers.set(language, picker)
  try {
    const element = await picker
    RichTextEditorService.areaOutsideEditorClicked()
    const button = document.getElementById(elementId)
    if (shown) hide()
    else if (button) show(element, button)
  } catch (error) {
    pickers.delete(language) // the next click tries again
    reportFailure(error, 'EmojiService: Error loading the emoji picker', { tell: true })
  }
}

export const EmojiService = { toggleEmojiPickerOnClick }
