import { markRaw, shallowReactive, type Component } from 'vue'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { withTexts } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import { pushThemeColorPrimaryColor, removeThemeColorFromStack } from '@/tenant/themeColor'
import { closeTop, dismissQuestions, watchBrowserBack, watchEscape } from './layers'

/** Closes a dialog and hands its opener the result. */
export type CloseModal<Result = void> = (result?: Result) => void

/** What every dialog gets. */
export interface DialogProps<Parameters, Result = void> {
  parameters: Parameters
  closeModal: CloseModal<Result>
}

export interface ModalParameters {
  /** Shown small on tablets and desktops. */
  zvIsNarrowInsetModal?: boolean
  /** Closes the dialog when its opener is gone. */
  signal?: AbortSignal
  /** Work that has begun waits for its answer: it opens wherever the user has gone while it was loading. */
  isAwaited?: boolean
  /**
   * Parameters as they are now, which load while the dialog does. It opens without them when they take long or can't be
   * loaded, and not at all when there is no such record any more.
   */
  renewed?: Promise<object>
}
export interface ModalOptions {
  /** Goes before the caller's `zvIsNarrowInsetModal`. */
  narrow?: boolean
  /** Stays open when the server has ended the session. */
  dontCloseOnAutomaticSignOut?: boolean
}

/**
 * The side from which a dialog enters on phones; elsewhere it fades in. A sheet comes from the bottom, too, and is only as
 * high as its content.
 */
type Side = 'bottom' | 'right' | 'sheet'
/** A component with the properties `parameters` and `closeModal`. It is loaded when it is first opened. */
export type LoadDialog = () => Promise<unknown>

export interface OpenModal {
  id: string
  load: LoadDialog
  /** Absent while it loads. */
  component?: Component
  parameters: ModalParameters
  from: Side
  narrow: boolean
  options: ModalOptions
  /** How many presses there had been when the dialog was asked for. */
  presses: number
  isOpen: boolean
  /** Set once it is on screen: from then on it leaves with an animation. */
  isShown: boolean
  close: CloseModal<unknown>
  /** Closes it as its user would: what has been changed asks first. Absent while it loads. */
  cancel?(): void
  /** Called once it has closed. */
  closed?(result: unknown): void
  release(): void
}

/** Open dialogs, topmost last. */
export const modals = shallowReactive<OpenModal[]>([])

type Pause = (modalId: string) => () => void
const pauses: Pause[] = [tintBrowserFrame]
let lastId = 0

function tintBrowserFrame() {
  const color = pushThemeColorPrimaryColor()
  return () => removeThemeColorFromStack(color)
}

/** So many milliseconds a dialog that has loaded waits for its renewed parameters. */
const LONGEST_WAIT = 2000

async function loadWithParameters(load: LoadDialog, { renewed, ...parameters }: ModalParameters) {
  renewed?.catch(() => undefined) // the code can fail first
  const { default: component } = (await withTexts(load)) as { default: Component }
  const tooLate = () => new Promise<undefined>((resolve) => setTimeout(resolve, LONGEST_WAIT))
  const newest =
    renewed &&
    (await Promise.race([renewed, tooLate()]).catch((error: unknown) => {
      if (ServerErrorService.notFound(error)) throw error
    }))
  return { component: markRaw(component), parameters: { ...parameters, ...newest } }
}

let presses = 0
const notePress = () => void presses++

/**
 * Whoever goes elsewhere while a dialog is still loading doesn't want it any more. Without a press in between, both belong
 * together: a link leads to a screen and opens a dialog over it, one dialog makes way for the next.
 */
function dropOvertaken(dialogs: OpenModal[] = modals) {
  const loading = dialogs.filter(({ component, parameters }) => !component && !parameters.isAwaited)
  for (const modal of loading) if (modal.presses < presses) modal.close()
}

function open<Result>(from: Side, load: LoadDialog, parameters: ModalParameters, options: ModalOptions = {}) {
  // On a slow line people press again before they see anything: that isn't a second dialog.
  modals.find((modal) => modal.load === load && !modal.component)?.close()
  dropOvertaken()
  return new Promise<Result | null>((resolve, reject) => {
    const id = `modal-${++lastId}`
    const resume = pauses.map((pause) => pause(id))
    const modal: OpenModal = shallowReactive({
      id,
      load,
      parameters,
      from,
      narrow: options.narrow ?? parameters.zvIsNarrowInsetModal ?? false,
      options,
      presses,
      isOpen: true,
      isShown: false,
      close(result: unknown) {
        const wasOpen = modal.isOpen
        resolve((result ?? null) as Result | null)
        modal.isOpen = false
        if (wasOpen && modal.component) dropOvertaken(modals.slice(modals.indexOf(modal) + 1))
        if (!modal.isShown) remove(modal)
        if (wasOpen) modal.closed?.(result)
      },
      release: () => resume.splice(0).forEach((end) => end()),
    })
    modals.push(modal)
    parameters.signal?.addEventListener('abort', () => closeWithUpper(modal.close))
    loadWithParameters(load, parameters).then(
      (loaded) => void Object.assign(modal, loaded),
      (error: unknown) => {
        remove(modal)
        reject(error)
      },
    )
  })
}

const from =
  (side: Side) =>
  <Result>(load: LoadDialog, parameters: ModalParameters, options?: ModalOptions) =>
    open<Result>(side, load, parameters, options)

/** Called when a dialog has left the screen. */
export function remove(modal: OpenModal) {
  const at = modals.indexOf(modal)
  if (at >= 0) modals.splice(at, 1)
  modal.release()
}

/**
 * Closes every dialog, those that are still loading too. A dialog that wants to stay alone on screen hands in its own
 * `closeModal`.
 */
function closeAll(except?: CloseModal<never>, { automaticSignOut = false, asks = false } = {}) {
  stay()
  // What pictures and questions are about isn't on the next screen.
  dismissQuestions(automaticSignOut || asks)
  if (asks) return leaveScreen()
  if (automaticSignOut) appEvents.send('close-fullscreen-view')
  for (const modal of [...modals].reverse()) {
    const stays = modal.close === except || (automaticSignOut && modal.options.dontCloseOnAutomaticSignOut)
    if (!stays) modal.close()
  }
}

/**
 * Closes dialogs, topmost first, as their user would. One that asks keeps those below it until its changes are dropped:
 * what is written there belongs to them.
 */
function leave(dialogs: OpenModal[]) {
  const [modal, ...below] = dialogs.filter(({ isOpen }) => isOpen)
  if (!modal) return goOn()
  let closesAtOnce = true // with a result too: a profile always hands over its user
  modal.closed = (result) => {
    if (closesAtOnce || result == null || !below.length) leave(below)
    else stay()
  }
  if (modal.cancel) modal.cancel()
  else modal.close()
  closesAtOnce = false
}

/** For a move to another screen: its user has a say in dialogs with changes. */
function leaveScreen() {
  appEvents.send('close-fullscreen-view')
  leave([...modals].reverse())
}

/** A move to another screen that waits for its user's answer about changes. */
let waiting: { go(): unknown; stayed?(): void } | undefined

function goOn() {
  const move = waiting
  waiting = undefined
  void move?.go()
}

/** Whoever goes on editing stays on the screen, and finds the dialogs below when the editor closes. */
function stay() {
  if (!waiting) return
  const { stayed } = waiting
  waiting = undefined
  for (const modal of modals) modal.closed = undefined
  stayed?.()
}

/** Leads to another screen once no dialog covers it. `stayed` is called when the user goes on editing instead. */
function leaveFor(go: () => unknown, stayed?: () => void) {
  appEvents.send('close-all-modals', { asks: true })
  waiting = { go, stayed }
  if (!modals.some(({ isOpen }) => isOpen)) goOn()
}

/** Closes a dialog together with all that was opened over it. */
function closeWithUpper<Result>(closeModal: CloseModal<Result>, result?: Result) {
  const at = modals.findIndex(({ close }) => close === closeModal)
  if (at < 0) return
  dismissQuestions(false)
  for (const modal of modals.slice(at + 1).reverse()) modal.close()
  closeModal(result)
}

/** The last move came from the address bar, and no dialog has been asked because of it yet. */
let isTyped = false

/** An address that is typed, and the browser's way forward, lead to a screen that no dialog of the one before covers. */
function watchAddressBar() {
  router.options.history.listen((_to, _from, { direction }) => {
    isTyped = direction !== 'back'
    if (isTyped) dismissQuestions(true) // not later: the next screen can have asked something by then
  })
  router.afterEach((_to, _from, failure) => {
    if (isTyped && !failure) leaveScreen()
    isTyped = false
  })
}

function watchWaysOn() {
  for (const name of ['pointerdown', 'keydown']) window.addEventListener(name, notePress, { capture: true })
  router.options.history.listen(notePress)
  // Before the next screen has loaded, which can take longer than the dialog. All groups share their paths.
  router.beforeEach((to, from) => {
    if (to.path !== from.path || to.query.groupId !== from.query.groupId) dropOvertaken()
  })
}

function start() {
  appEvents.on('close-all-modals', (data) => {
    isTyped = false
    closeAll(undefined, data)
  })
  watchAddressBar()
  watchWaysOn()
  watchEscape()
  watchBrowserBack()
}

/** Opens dialogs over the screen. Features call it through `ZvModalService`, which knows every dialog. */
export const ModalPresenterService = {
  start,
  showFromBottom: from('bottom'),
  showFromRight: from('right'),
  showSheet: from('sheet'),
  isModalDialogOpen: () => modals.length > 0,
  leaveFor,
  stay,
  closeWithUpper,
  closeOthers: (closeModal: CloseModal<never>) => closeAll(closeModal),
  /** For the back button of a device: true when something was open and has taken it. */
  goBack() {
    notePress()
    return closeTop()
  },
  /** What must rest under a dialog (keyboard handling, guidance …) gets its id and returns how to go on. */
  pauseWhileOpen: (pause: Pause) => void pauses.push(pause),
}
