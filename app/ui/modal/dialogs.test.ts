/*
 * Drives the dialog system as a user and the app would: real dialogs, popups and action sheets are
 * drawn into the document by one mounted `DialogHosts`, then closed by clicks, Escape, the back
 * button or the `close-all-modals` event. The first half follows the shared list `modals` and what
 * each opened dialog resolves with, while the second half follows forms whose unsaved words are
 * kept in `zvStorage` and come back on the next opening. Both lists and storage outlive a single
 * test, so every test ends by emptying `modals`, and tests of kept forms use their own names.
 * Where kept words matter, `writtenWords.belongTo` comes first, because they belong to a user.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { defineComponent, effectScope, h, nextTick, toRef, type Component } from 'vue'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { zvStorage } from '@/shell/storage/zvStorage'
import { openPages } from '@/shell/session/openPages'
import { writtenWords } from '@/shell/session/writtenWords'
import { mergeRecords } from '@/tenant/mergeChanges'
import { useDelayedModel } from '../blocks/useDelayedModel'
import DialogHosts from './DialogHosts.vue'
import EditorDialog from './EditorDialog.vue'
import { useEditor } from './useEditor'
import { addToKept, openForms } from './keptForm'
import { ModalPresenterService as Presenter, modals, type CloseModal } from './ModalPresenterService'
import { notice } from './notice'
import { NotificationFactory } from './NotificationFactory'
import { popups } from './popups'
import { showActions } from './showActions'
import { useWorkingCopy } from './useWorkingCopy'
import { sheets } from './ZvActionSheetService'
import { fromBottom, fromRight } from './ZvModalService'
import { ZvPopupService } from './ZvPopupService'
import { later } from '@/testing/later'

/**
 * Called when a dialog gives up the pause it began on opening. The count shows that this happens
 * once per dialog, also when loading fails, and not just when the last one has gone.
 */
const release = vi.fn<(id: string) => void>()
let hosts: VueWrapper

// Registered once for the whole file, so the pause callback isn't added again with each test; that
// is why the mock has to be cleared in `beforeEach`.
beforeAll(() => {
  Presenter.start()
  Presenter.pauseWhileOpen((id) => () => release(id))
})
// Attached to the body because the helpers search the whole `document`, and focus and clicks need
// elements that are really in it.
beforeEach(() => {
  release.mockClear()
  hosts = mount(DialogHosts, { global: { plugins: [[Quasar, {}]] }, attachTo: document.body })
})
// The order matters: the hosts must still be mounted while the dialogs close, and `modals` must be
// empty before the next test counts its entries. The event is sent without `asks`, so a dialog
// with an objection can't hold it up.
afterEach(async () => {
  appEvents.send('close-all-modals')
  await gone()
  hosts.unmount()
})

/** A dialog that shows its name; with `cancel` it is asked before it closes. */
const dialog = (name: string, cancel?: () => void) =>
  defineComponent({
    props: ['parameters', 'closeModal'],
    setup(props, { expose }) {
      // With nothing exposed, Escape closes the dialog at once and it resolves with null. With
      // `cancel` the key merely calls that function, so a mock that does nothing keeps the dialog
      // open.
      expose(cancel ? { cancel } : {})
      return () => h('button', { id: name, onClick: () => props.closeModal(name) }, name)
    },
  })
/**
 * Has the shape of what `() => import('./X.vue')` gives: a promise of a module whose component is
 * the default export.
 */
const loaded = (component: Component) => () => Promise.resolve({ default: component })
const open = (component: Component, options = {}) => Presenter.showFromRight<string>(loaded(component), {}, options)

/**
 * Throws instead of returning null because `vi.waitFor` tries again for as long as its callback
 * throws; the caller gets an element that is certainly there.
 */
const shown = (selector: string) =>
  vi.waitFor(() => {
    const element = document.querySelector<HTMLElement>(selector)
    if (!element) throw new Error(`${selector} isn't there`)
    return element
  })
/**
 * A dialog's promise resolves before its entry leaves `modals`, so awaiting the result isn't
 * enough before counting. Popups and action sheets have lists of their own and aren't covered by
 * this.
 */
const gone = () => vi.waitFor(() => expect(modals).toHaveLength(0))
/**
 * Quasar acts on the release of Escape, and only if it has seen the press, so both events are
 * needed, with `keyCode`. The first flush lets a dialog that was just opened finish its setup, the
 * second lets the consequences of the key happen.
 */
async function pressEscape() {
  await flushPromises()
  for (const name of ['keydown', 'keyup']) window.dispatchEvent(new KeyboardEvent(name, { key: 'Escape', keyCode: 27 }))
  await flushPromises()
}

test('Escape and the back button reach the top dialog only, which may object', async () => {
  const objection = vi.fn<() => void>()
  const lower = open(dialog('lower'))
  await shown('#lower')
  const upper = open(dialog('upper', objection))
  await shown('#upper')

  NotificationFactory.showWithSpinner() // its work isn't done yet
  // `true` means that the step back was used up, not that something closed: under the spinner it
  // reaches no dialog, and further down it is `true` although the dialog objects. `false` comes
  // back once no dialog is left.
  expect(Presenter.goBack()).toBe(true)
  expect(objection).not.toHaveBeenCalled()
  NotificationFactory.hide()

  await pressEscape()
  expect(Presenter.goBack()).toBe(true)
  expect(objection).toHaveBeenCalledTimes(2)
  expect(modals).toHaveLength(2)

  document.getElementById('upper')!.click()
  expect(await upper).toBe('upper')
  await vi.waitFor(() => expect(modals).toHaveLength(1))
  // One release for the upper dialog, while the lower one still holds its own pause.
  expect(release).toHaveBeenCalledTimes(1)
  expect(Presenter.isModalDialogOpen()).toBe(true)

  await pressEscape()
  expect(await lower).toBeNull()
  await gone()
  expect(Presenter.isModalDialogOpen()).toBe(false)
  expect(Presenter.goBack()).toBe(false)
})

// Three kinds of survivors are told apart. An automatic sign-out spares the dialog with
// `dontCloseOnAutomaticSignOut`, the plain event closes that one too, and a popup of kind
// `message` outlasts both, whereas one of kind `question` is answered for the user.
test('close-all-modals also stops dialogs that are loading, and takes back their questions', async () => {
  const signIn = open(dialog('signin'), { dontCloseOnAutomaticSignOut: true })
  const profile = open(dialog('profile'))
  await shown('#profile')
  const question = ZvPopupService.confirm('Delete?', '')
  const message = ZvPopupService.alert('Read me', '')
  const module = later<unknown>()
  const late = Presenter.showFromBottom(() => module.promise, {})
  await flushPromises()

  appEvents.send('close-all-modals', { automaticSignOut: true })
  // The module arrives after the event, so the presenter has to remember that this opening was
  // called off; otherwise the dialog would be drawn over a page that has already been cleared.
  module.resolve({ default: dialog('late') })
  // The question gives false rather than null, because `confirm` names that as its answer when it
  // is dismissed.
  expect(await Promise.all([profile, late, question])).toEqual([null, null, false])
  await vi.waitFor(() => expect(modals).toHaveLength(1))
  expect(document.getElementById('late')).toBeNull()
  expect(document.getElementById('signin')).not.toBeNull()

  appEvents.send('close-all-modals')
  expect(await signIn).toBeNull()
  expect(popups.filter(({ isOpen }) => isOpen).map(({ title }) => title)).toEqual(['Read me'])
  // Closed by hand, since the event in `afterEach` leaves messages open and this one would still
  // be there in later tests.
  message.close()
})

// Each way of going on has to lead somewhere new on every pass of the loop, or the router would
// see no navigation. The screen goes from 1 to 2, 3 and 4, and the group gets one more `x` each
// time.
test.each([
  ['another screen', () => router.replace(`/screen/${Number(router.currentRoute.value.params.id) + 1}`)],
  [
    'another group',
    () => router.replace({ query: { groupId: `${String(router.currentRoute.value.query.groupId)}x` } }),
  ],
  ['another dialog', async () => void open(dialog('other'))],
  ['the page below its opener', async () => modals[0]!.close()],
])('a dialog that is still loading stays away when its user goes on to %s, not when the app does', async (_, goOn) => {
  // `addRoute` returns the function that removes the route again, which makes it fit as the
  // clean-up.
  onTestFinished(router.addRoute({ path: '/screen/:id', component: dialog('screen') }))
  await router.replace('/screen/1')
  // Three passes: after a press the late dialog is dropped, without one the app itself has moved
  // and the dialog still opens, and `isAwaited` lets it open in spite of the press.
  const cases = [
    { isPressed: true, opens: false },
    { isPressed: false, opens: true },
    { isPressed: true, isAwaited: true, opens: true },
  ]
  for (const { isPressed, isAwaited, opens } of cases) {
    void open(dialog('opener'))
    await shown('#opener')
    const module = later<unknown>()
    void Presenter.showFromBottom(() => module.promise, { isAwaited })
    // The entry is in the list while its component still loads. It is held here because `goOn` may
    // put another dialog on top, after which `at(-1)` would be a different one.
    const late = modals.at(-1)!
    // This event is what tells the presenter that the user, not the app, went on.
    if (isPressed) document.body.dispatchEvent(new Event('pointerdown'))
    await goOn()
    module.resolve({ default: dialog('late') })
    await flushPromises()
    expect(modals.includes(late)).toBe(opens)
    appEvents.send('close-all-modals')
    await gone()
  }
})

test('news that is opened over a dialog with changes asks for them, and keeps what they belong to', async () => {
  const objection = vi.fn<() => void>()
  const profile = open(dialog('profile'))
  // Two passes over the same `profile`. Closing the editor with a result counts as going on with
  // the work, so the profile stays and one entry is left. Closing it without a result means the
  // changes were dropped, so the interrupted closing continues and none is left.
  for (const dropped of [false, true]) {
    const editor = open(dialog('editor', objection))
    const button = await shown('#editor')
    objection.mockClear()
    appEvents.send('close-all-modals', { asks: true })
    expect(objection).toHaveBeenCalledOnce()
    expect(modals.map(({ isOpen }) => isOpen)).toEqual([true, true])
    if (dropped) modals.at(-1)!.close()
    else button.click()
    expect(await editor).toBe(dropped ? null : 'editor')
    await vi.waitFor(() => expect(modals).toHaveLength(dropped ? 0 : 1))
  }
  expect(await profile).toBeNull()
})

// Here the result is handed over from inside `cancel` itself, not later by a button as in the test
// before. Such a result doesn't stop the closing, and the dialog below goes as well.
test('news closes all dialogs, also below one that hands over something whenever it closes', async () => {
  const lower = open(dialog('lower'))
  const upper = open(dialog('upper', () => modals.at(-1)!.close('upper')))
  await shown('#upper')
  appEvents.send('close-all-modals', { asks: true })
  expect(await Promise.all([lower, upper])).toEqual([null, 'upper'])
})

test.each([
  ['the actions', '.zv-sheet', () => showActions('Plan.pdf', [{ text: 'Delete', run: () => 'deleted' }]), undefined],
  ['a question', '.zv-popup', () => ZvPopupService.showReallyDeleteQuestion(), false],
])('%s for something on a screen closes when news leads elsewhere', async (_name, box, ask, answer) => {
  const chosen = ask()
  await shown(`${box} button`)
  appEvents.send('close-all-modals', { asks: true })
  expect(await chosen).toBe(answer)
  // Looks at the document, as neither a sheet nor a popup has an entry in `modals`.
  await vi.waitFor(() => expect(document.querySelector(box)).toBeNull())
})

// `closeOthers` recognises the dialog to spare by its `closeModal`, and is called in `setup`,
// before anything of it has been drawn. The caller must therefore be spared although it isn't
// visible yet.
test('a dialog can close all others while it is being created', async () => {
  const before = open(dialog('before'))
  await shown('#before')
  const register = defineComponent({
    props: ['parameters', 'closeModal'],
    setup(props) {
      Presenter.closeOthers(props.closeModal as CloseModal<never>)
      return () => h('p', { id: 'register' })
    },
  })
  void open(register)
  expect(await before).toBeNull()
  await shown('#register')
  await vi.waitFor(() => expect(modals).toHaveLength(1))
})

// Both calls share one loader that is still pending. The second replaces the first, whose promise
// resolves with null instead of hanging, so exactly one entry with `second` is left when the
// module arrives.
test('a button that is pressed again while its dialog still loads opens one dialog, the last asked for', async () => {
  const module = later<unknown>()
  const show = fromRight<{ place: string }, string>(() => module.promise)
  const results = ['first', 'second'].map((place) => show({ place }))
  module.resolve({ default: dialog('slow') })
  const button = await shown('#slow')
  expect(modals.map(({ parameters }) => parameters)).toEqual([{ place: 'second' }])
  button.click()
  expect(await Promise.all(results)).toEqual([null, 'slow'])
})

// `renewed` is a promise of fresher parameters. The one from `later` never settles, so the
// presenter has to give up on it before `shown` stops trying. The promises are made inside
// functions so that the rejected one doesn't exist, unhandled, before its test runs.
test.each([
  ['as they are now', async () => ({ name: 'new' }), 'new'],
  ['as they were when the answer takes long', () => later<object>().promise, 'old'],
  ['as they were when there is none', () => Promise.reject(new Error('away')), 'old'],
])('a dialog gets parameters %s', async (_case, renew, name) => {
  const component = defineComponent({
    props: ['parameters'],
    setup: (props) => () => h('output', props.parameters.name),
  })
  const parameters = { name: 'old', renewed: renew() }
  void Presenter.showFromRight(loaded(component), parameters)
  expect((await shown('output')).textContent).toBe(name)
})

// A 404 differs from the plain error in the table above: there the old parameters are good enough,
// here nothing is left to show, so the caller gets the rejection and no dialog opens.
test('the dialog of a record that somebody has deleted meanwhile does not open', async () => {
  const renewed = Promise.reject(Object.assign(new Error('gone'), { status: 404 }))
  await expect(Presenter.showFromRight(loaded(defineComponent(() => () => h('p'))), { renewed })).rejects.toThrow(
    'gone',
  )
  expect(Presenter.isModalDialogOpen()).toBe(false)
})

test('a dialog that cannot be loaded leaves nothing behind', async () => {
  await expect(Presenter.showFromBottom(() => Promise.reject(new Error('offline')), {})).rejects.toThrow('offline')
  expect(Presenter.isModalDialogOpen()).toBe(false)
  expect(release).toHaveBeenCalledTimes(1)
})

// `always` beats the caller's false. With `byDefault` the caller's word counts if there is one:
// undefined falls back to `Boolean('byDefault')`, which is true, while false stays false. Without
// `narrow` the fallback is false. The entry can be checked right after the call because it is
// added before the component has loaded.
test.each([
  ['always', false, true],
  ['byDefault', undefined, true],
  ['byDefault', false, false],
  [undefined, undefined, false],
  [undefined, true, true],
] as const)('narrow %s, caller says %s: %s', (narrow, zvIsNarrowInsetModal, expected) => {
  for (const from of [fromBottom, fromRight]) {
    void from(loaded(dialog('row')), { narrow })({ zvIsNarrowInsetModal })
    expect(modals.at(-1)!.narrow).toBe(expected)
  }
})

test('an editor asks before it drops changes, and keeps them when saving fails', async () => {
  const record = { title: 'Old', tags: ['a'] }
  const save = vi.fn<(copy: typeof record, before: typeof record) => Promise<string | undefined>>()
  const unexpectedError = vi.spyOn(NotificationFactory, 'unexpectedError').mockImplementation(() => undefined)
  let editor!: ReturnType<typeof useEditor<typeof record, string>>
  const component = defineComponent({
    props: ['parameters', 'closeModal'],
    setup(props, { expose }) {
      editor = useEditor({ name: 'Test', record, save, closeModal: props.closeModal })
      expose({ cancel: editor.cancel })
      return () => h(EditorDialog, { title: 'Edit', editor }, () => h('p', { id: 'form' }))
    },
  })

  const unchanged = open(component)
  await shown('#form')
  await pressEscape()
  expect(await unchanged).toBeNull()
  await gone()

  const changed = open(component)
  await shown('#form')
  editor.copy.tags.push('b')
  // The copy must be deep: with a shallow one the pushed tag would appear in the caller's record
  // as well, and the editor could no longer tell that anything changed.
  expect(record.tags).toEqual(['a'])
  await pressEscape()
  await shown('.action-sheet-wrapper')
  // This second Escape answers the sheet that asks about the changes, which means going on with
  // the editing, so the editor stays.
  await pressEscape()
  expect(modals).toHaveLength(1)

  // A failed save is reported, takes its notice away and leaves both the dialog and the edited
  // copy as they were, so that the user can try again.
  save.mockRejectedValueOnce(new Error('500'))
  await editor.save()
  expect(unexpectedError).toHaveBeenCalledOnce()
  expect(notice.value).toBeUndefined()
  expect(editor.copy.tags).toEqual(['a', 'b'])

  save.mockResolvedValueOnce('saved')
  // Two presses at once must send one request: the total of two calls is the failed one plus one
  // of these. `save` also gets the record as it was before the editing, to compare with.
  await Promise.all([editor.save(), editor.save()])
  expect(save).toHaveBeenCalledTimes(2)
  expect(save).toHaveBeenLastCalledWith({ title: 'Old', tags: ['a', 'b'] }, record)
  expect(await changed).toBe('saved')
})

test('news leads elsewhere once changes were dropped; whoever goes on editing stays, also after that', async () => {
  let editor!: ReturnType<typeof useEditor<{ title: string }, string>>
  const component = defineComponent({
    props: ['parameters', 'closeModal'],
    setup(props, { expose }) {
      const save = async () => 'saved'
      const closeModal = (result?: string) => Presenter.closeWithUpper(props.closeModal, result)
      editor = useEditor({ name: 'Test', record: { title: 'Old' }, save, closeModal })
      expose({ cancel: editor.cancel })
      return () => h('p', { id: 'form' })
    },
  })
  const [go, stayed] = [vi.fn<() => void>(), vi.fn<() => void>()]
  // Leaves the sheet open and returns its red button, the one that drops the changes. Escape
  // instead of that button means staying.
  async function openNews() {
    void open(component)
    await shown('#form')
    editor.copy.title = 'New'
    Presenter.leaveFor(go, stayed)
    return shown('.action-sheet-wrapper .text-negative-color')
  }

  void open(dialog('profile'))
  await shown('#profile')
  await openNews()
  await pressEscape()
  expect([stayed.mock.calls.length, modals.length]).toEqual([1, 2])
  // Closing the editor later, without a result, must not bring back the news that was turned down:
  // `go` stays uncalled and the profile is still open. Only the second round, with the red button,
  // clears both dialogs and calls `go`.
  editor.close()
  await vi.waitFor(() => expect(modals).toHaveLength(1))
  expect(go).not.toHaveBeenCalled()

  const dismiss = await openNews()
  dismiss.click()
  await gone()
  expect([go.mock.calls.length, stayed.mock.calls.length]).toEqual([1, 1])
})

test('what was typed when something else closed the dialog stands there again, once, and not after it was saved', async () => {
  writtenWords.belongTo('u1')
  const save = async () => 'saved'
  let editor!: ReturnType<typeof useEditor<{ title: string; picture: string }, string>>
  const component = defineComponent({
    props: ['parameters', 'closeModal'],
    setup(props) {
      const keep = { name: 'test/1', fields: ['title' as const] }
      editor = useEditor({
        name: 'Test',
        record: { title: 'Old', picture: '' },
        save,
        closeModal: props.closeModal,
        keep,
      })
      return () => h('p', { id: 'form' })
    },
  })
  // Waits for the old form to go first, or `shown` would find that one. The spread takes the
  // values as they are on opening, before the test edits them further.
  const reopen = async () => {
    await gone()
    void open(component)
    await shown('#form')
    return { ...editor.copy }
  }
  await reopen()
  Object.assign(editor.copy, { title: 'New', picture: 'file' })
  appEvents.send('close-all-modals', { automaticSignOut: true })
  // Only `title` is among the kept fields, so the picture is back to the record's empty value.
  expect(await reopen()).toEqual({ title: 'New', picture: '' })

  await editor.save()
  appEvents.send('close-all-modals')
  expect(await reopen()).toEqual({ title: 'Old', picture: '' })

  editor.copy.title = 'Of another user'
  appEvents.send('close-all-modals')
  writtenWords.belongTo('u2')
  expect(await reopen()).toEqual({ title: 'Old', picture: '' })
})

test.each([false, true])(
  'a text is kept (rarely: %s) while it is typed, and under its own record once the server has it',
  async (rarely) => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    writtenWords.belongTo('u1')
    // An effect scope does the part of a component here. `kill` stops it without `close` or any
    // event, as when a page is shut down, so whatever comes back must have been stored during the
    // typing.
    const open = (record: { id: string; text: string }) => {
      const scope = effectScope()
      const keep = { name: ({ id }: typeof record) => `long/${id || 'new'}`, fields: ['text' as const], rarely }
      const work = scope.run(() => useWorkingCopy({ name: 'Test', record, closeModal: () => undefined, keep }))!
      return { ...work, kill: () => scope.stop() }
    }
    const first = open({ id: '', text: '' })
    first.copy.text = 'Begun'
    await vi.advanceTimersByTimeAsync(5000)
    first.kill()

    const second = open({ id: '', text: '' })
    expect(second.copy.text).toBe('Begun')
    // The server has given the record its id, so the kept text moves from `long/new` to `long/a1`.
    // A next new form therefore starts empty, and later changes are stored under the id.
    second.saved({ id: 'a1', text: 'Begun' })
    second.copy.text = 'Begun and changed'
    await vi.advanceTimersByTimeAsync(5000)
    second.kill()
    expect(open({ id: '', text: '' }).copy.text).toBe('')
    const third = open({ id: 'a1', text: 'Changed by somebody else' })
    // The saving learns on what the changes were based.
    const texts = new Promise<string[]>((resolve) => {
      void third.finish(async (edited, before) => void resolve([edited.text, before.text]))
    })
    expect(await texts).toEqual(['Begun and changed', 'Begun'])
    // Closing on purpose forgets the kept text; the next form shows the record's own `Begun`
    // instead of `Begun and changed`.
    third.close()
    expect(open({ id: 'a1', text: 'Begun' }).copy.text).toBe('Begun')
  },
)

// Kept words are laid over the current record change by change, not as a whole. Only `en` was
// corrected here, so `de` comes from the newer record as `Hafenfest`, the emptied `end` doesn't
// fall back to `May`, and `isPublic`, excepted from keeping, is not restored.
test('what was kept of a record leaves alone what somebody else has saved since, and what was emptied stays empty', () => {
  writtenWords.belongTo('u1')
  interface Post {
    texts: Record<string, string>
    end?: string
    isPublic?: boolean
  }
  const keep = { name: 'texts/1', except: ['isPublic' as const] }
  const open = (record: Post) => {
    const scope = effectScope()
    const work = scope.run(() =>
      useWorkingCopy<Post, void>({ name: 'Test', record, closeModal: () => undefined, keep }),
    )!
    return { ...work, kill: () => scope.stop() }
  }
  const first = open({ texts: { de: 'Hafen', en: 'Habour' }, end: 'May' })
  first.copy.texts.en = 'Harbour'
  first.copy.end = undefined
  first.copy.isPublic = true
  appEvents.send('close-all-modals')
  first.kill()
  // JSON drops keys whose value is undefined, so the emptied `end` has to be recognised by
  // something other than such a key.
  zvStorage.p['writtenForm/texts/1'] = JSON.parse(JSON.stringify(zvStorage.p['writtenForm/texts/1'])) // as after a reload
  expect(open({ texts: { de: 'Hafenfest', en: 'Habour' }, end: 'May' }).copy).toEqual({
    texts: { de: 'Hafenfest', en: 'Harbour' },
    end: undefined,
  })
  // What has reached the server meanwhile is no change any more.
  expect(open({ texts: { de: 'Hafenfest', en: 'Harbour' } }).isChanged()).toBe(false)
})

test('a field that was empty as the editing began is known as empty, whatever others have put there since', async () => {
  writtenWords.belongTo('u1')
  const open = (record: { price?: number }) => {
    const keep = { name: 'price/1', fields: ['price' as const] }
    return effectScope().run(() => useWorkingCopy({ name: 'Test', record, closeModal: () => undefined, keep }))!
  }
  open({}).copy.price = 5
  appEvents.send('close-all-modals')
  zvStorage.p['writtenForm/price/1'] = JSON.parse(JSON.stringify(zvStorage.p['writtenForm/price/1'])) // as after a reload
  // `opened` is the state the editing began from. It must be undefined and not 7, or a save would
  // take the 5 for a deliberate change of somebody's 7.
  const { copy, opened } = open({ price: 7 })
  expect([copy.price, opened.price]).toEqual([5, undefined])
})

test.each([
  ['before', 'is there'],
  ['after', 'comes into it'],
])('what has come late for a form %s it was opened again %s', (moment) => {
  // `picked` isn't kept through ordinary editing; it gets into the kept form through `addToKept`,
  // with the place taken from `photoPlace()` while the first form was open. It reaches a form that
  // is already open just as well as the next one.
  const keep = { name: 'late', except: ['picked' as const] }
  const open = () =>
    effectScope().run(() =>
      useWorkingCopy({ name: 'Test', record: { picked: '' }, closeModal: () => undefined, keep }),
    )!
  const { editor } = open().photoPlace()
  if (moment === 'before') addToKept(editor, { picked: 'photo' })
  const { copy, close } = open()
  if (moment === 'after') addToKept(editor, { picked: 'photo' })
  expect(copy.picked).toBe('photo')
  close()
  expect(open().copy.picked).toBe('')
})

test('words that an input still holds back are kept with the rest', () => {
  writtenWords.belongTo('u1')
  const keep = { name: 'held/1', fields: ['text' as const] }
  const open = () => useWorkingCopy({ name: 'Test', record: { text: '' }, closeModal: () => undefined, keep }).copy
  const scope = effectScope()
  // Nothing here waits for the 500 ms, so the words are still held by the delayed model when the
  // event comes and have to be handed to the copy before it is stored.
  scope.run(() => (useDelayedModel(toRef(open(), 'text'), 500).value.value = 'Last words'))
  appEvents.send('close-all-modals', { automaticSignOut: true })
  scope.stop()
  expect(effectScope().run(open)!.text).toBe('Last words')
})

test('a form that was saved and closed while its last words were awaited asks nothing any more', () => {
  const record = { text: '' }
  const work = effectScope().run(() => useWorkingCopy({ name: 'Test', record, closeModal: () => undefined }))!
  work.copy.text = 'Saved'
  const before = [...sheets] // one of an earlier test may still be closing
  // The copy still differs from the record, so `cancel` would normally open a sheet; after `close`
  // it must not.
  work.close()
  work.cancel()
  expect(sheets).toEqual(before)
})

test('who was added and taken off by others while a form was kept does not come back with it', () => {
  writtenWords.belongTo('u1')
  const open = (...userIds: string[]) => {
    const scope = effectScope()
    const keep = { name: 'readers/1', fields: ['readers' as const] }
    const record = { readers: { userIds } }
    const work = scope.run(() => useWorkingCopy({ name: 'Test', record, closeModal: () => undefined, keep }))!
    return { ...work, kill: () => scope.stop() }
  }
  const first = open('tom')
  first.copy.readers.userIds.push('lea')
  appEvents.send('close-all-modals')
  first.kill()
  const { copy, opened } = open('tom', 'mara')
  // `lea` was added here, `mara` by somebody else meanwhile, and both are in the form. When the
  // server has lost `mara` again by the time of saving, the merge doesn't take her for an addition
  // of this user: `lea` stays and `mara` doesn't return.
  expect(copy.readers.userIds).toEqual(['tom', 'lea', 'mara'])
  expect(mergeRecords(opened, copy, { readers: { userIds: ['tom'] } }).readers.userIds).toEqual(['tom', 'lea'])
})

test('the same form in two tabs: each keeps its own words, and those of a tab that has gone are found again', async () => {
  writtenWords.belongTo('u1')
  onTestFinished(() => void vi.restoreAllMocks())
  let pageHasGone = () => {}
  // The other page counts as open until the test calls the captured callback itself, which is how
  // the moment of its going is chosen.
  vi.spyOn(openPages, 'isOther').mockResolvedValue(true)
  vi.spyOn(openPages, 'whenGone').mockImplementation((_page, callback) => void (pageHasGone = callback))
  const keep = { name: 'link/new', fields: ['title' as const], named: 'title' as const }
  const open = () => {
    const record: { cmId?: string; title: string } = { title: '' }
    const scope = effectScope()
    const options = { name: 'Test', record, isNew: true, closeModal: () => scope.stop(), keep }
    return scope.run(() => useWorkingCopy(options))!
  }
  // An entry marked with another page's id. While that page is open, a new form here must start
  // empty and leave these words alone.
  zvStorage.p['writtenForm/link/new'] = {
    edited: { cmId: '1', title: 'Canteen' },
    before: { title: '' },
    page: 'other',
  }
  openForms.start()
  await vi.waitFor(() => expect(openPages.whenGone).toHaveBeenCalled())

  const own = open()
  expect(own.copy).toEqual({ title: '' })
  own.copy.title = 'Holidays'
  // Gives the watchers of the copy their turn, so that this tab has had the chance to store its
  // own title before closing.
  await nextTick()
  own.close()
  pageHasGone()
  const { copy, finish } = open()
  expect(copy).toEqual({ cmId: '1', title: 'Canteen' })

  // That may have been saved as the tab went: under another name it is another one, which then keeps its number.
  copy.title = 'Kitchen'
  expect(copy).toEqual({ title: 'Kitchen' })
  await finish(async () => undefined) // the answer gets lost
  const { cmId } = copy
  copy.title = 'Kitchens'
  await finish(async () => undefined)
  // The pattern needs two characters, so the former `1` can't pass for the new number. The first
  // `finish` gave that number, and renaming to `Kitchens` keeps it, so that a repeated save means
  // the same record.
  expect([cmId, copy]).toEqual([expect.stringMatching(/../), { cmId, title: 'Kitchens' }])
})

test('what was left before anybody had tried to save it is one record, whatever its name becomes', async () => {
  writtenWords.belongTo('u1')
  const keep = { name: 'link/new', fields: ['title' as const], named: 'title' as const }
  // Unlike in the test before, the kept form has no `cmId`, so no earlier save can have used its
  // name. The number given by `finish` therefore belongs to this record and survives the change
  // from `Canteen` to `Kitchen`.
  zvStorage.p['writtenForm/link/new'] = { edited: { title: 'Canteen' }, before: { title: '' } }
  const record: { cmId?: string; title: string } = { title: '' }
  const scope = effectScope()
  const options = { name: 'Test', record, isNew: true, closeModal: () => scope.stop(), keep }
  const { copy, finish } = scope.run(() => useWorkingCopy(options))!
  await finish(async () => undefined) // the answer gets lost
  const { cmId } = copy
  copy.title = 'Kitchen'
  expect([cmId, copy]).toEqual([expect.any(String), { cmId, title: 'Kitchen' }])
  scope.stop()
})
