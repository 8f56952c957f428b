// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { channelsOf } from '../../../backend/channel/channels'
import { dispatchOf } from '../../../backend/dispatch/dispatch'

/**
 * Later rounds start from the records and caches that the earlier ones left, so state that goes
 * stale after a save shows up too.
 */
const ROUNDS = 3
const backend = useBackend()

/**
 * Tests write into `copy` in place and then call `save`, which sends that object as it is by then.
 */
interface Editor {
  copy: object
  save(): Promise<unknown>
}

/**
 * The copy shares no nested object with its source. Going through JSON turns dates into strings
 * and drops undefined properties.
 */
const copyOf = <T>(record: T): T => JSON.parse(JSON.stringify(record))
/**
 * `send` gets the edited copy and an untouched one, whose difference is what the user changed. A
 * record that wasn't found throws here already, because `JSON.parse` can't read undefined.
 */
const editorOf = <T extends object>(record: T | undefined, send: (copy: T, before: T) => Promise<unknown>): Editor => {
  const [before, copy] = [copyOf(record!), copyOf(record!)]
  return { copy, save: () => send(copy, before) }
}
const withId = <T extends { id: string }>(list: T[], id: string) => list.find((record) => record.id === id)

/** What an administrator can open, each time as the server has it then. */
async function startEditors() {
  const { createSSRApp } = await import('vue')
  const { renderToString } = await import('vue/server-renderer')
  const { t } = await import('@/shell/languages/texts')
  const { NotificationFactory } = await import('@/ui/modal/NotificationFactory')
  const { ZvModalService } = await import('@/ui/modal/ZvModalService')
  const { ZvPopupService } = await import('@/ui/modal/ZvPopupService')
  const { TenantConfigurationService } = await import('@/tenant/TenantConfigurationService')
  const { LinkCacheService: links } = await import('@/link/data/LinkCacheService')
  const { MapCacheService: maps } = await import('@/place/data/MapCacheService')
  const { CalendarCacheService: calendars } = await import('@/calendar/data/CalendarCacheService')
  const { DocumentDispatchCacheService: dispatch } = await import('@/dispatch/data/DocumentDispatchCacheService')
  const { ChannelCacheService: channels } = await import('@/channel/data/ChannelCacheService')
  const { ContentDataService: posts } = await import('@/channel/data/ContentDataService')
  const { ArticleService } = await import('@/channel/ArticleService')
  const { mergePost } = await import('@/channel/edit/mergePost')
  const { ZvDocumentCacheService: documents } = await import('@/document/data/ZvDocumentCacheService')
  const { useDocumentUploadDetailsController } = await import('@/document/upload/DocumentUploadDetailsController')
  const { GroupCacheService: groups } = await import('@/group/data/GroupCacheService')
  const { GroupDataService } = await import('@/group/data/GroupDataService')
  const { FormCacheService: forms } = await import('@/form/data/FormCacheService')
  const { useEditTemplateController } = await import('@/form/template/EditTemplateController')
  const { EventDataService: events } = await import('@/event/data/EventDataService')
  const { EventCacheService } = await import('@/event/data/EventCacheService')
  const { useEventEditor } = await import('@/event/edit/useEventEditor')
  const { UserCacheService: users } = await import('@/user/data/UserCacheService')
  const { profileOf, saveProfile } = await import('@/people/edit/profileForm')
  const { useEditUserGroupController } = await import('@/people/groups/EditUserGroupController')
  const { useEditFieldController } = await import('@/people/fields/EditFieldController')
  const { AppSystemService } = await import('@/tenant/AppSystemService')
  const { saveMoves } = await import('@/content/admin/saveMoves')
  const { newestRecord } = await import('@/tenant/tenantChanges')
  const { useForm } = await import('@/ui/blocks/form')
  const { ofSettings, useTenantForm } = await import('@/admin/configuration/useTenantForm')
  const { settingsOf, signInFormOf } = await import('@/admin/configuration/sign-in/companySignIn')
  const { editLegalText, legalTexts } = await import('@/admin/configuration/legal/editLegalText')

  // Agrees at once, so that a save that asks goes on to its end. The calls stay on record for
  // `told`.
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(true)
  const notices: { mock: { calls: unknown[][] } }[] = [
    vi.spyOn(NotificationFactory, 'error').mockResolvedValue(),
    vi.spyOn(NotificationFactory, 'warning').mockReturnValue(),
    vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(),
    vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true),
  ]
  // `confirm` serves other questions too, so `told` counts a call only when its title is one of
  // these.
  const conflicts = [t('channel.popup.title.post_changed'), t('events.popup.title.reload_event')]
  /** What the user has read of a failure or a conflict. */
  const told = () => [
    ...notices.flatMap(({ mock }) => mock.calls),
    ...asked.mock.calls.filter(([title]) => conflicts.includes(String(title))),
  ]
  // Read before the mock gets its new value, so that all properties but `tenantKey` stay.
  // `vi.mocked` changes nothing but the type: the function has to be a mock already.
  const modules = TenantConfigurationService.getTenantProperties()
  vi.mocked(TenantConfigurationService.getTenantProperties).mockReturnValue({ ...modules, tenantKey: 'tellimora' })

  /** A screen of its own for what edits by itself. */
  async function inScreen<T>(setup: () => T) {
    let made!: T
    // Rendering on the server runs `setup` inside a component instance without needing a DOM,
    // which the node environment lacks. `made` is set by the time the rendering is awaited.
    // Mounted hooks don't run this way.
    await renderToString(createSSRApp({ setup: () => ((made = setup()), () => null) }))
    return made
  }
  const close = () => undefined

  const editors: Record<string, () => Promise<Editor>> = {
    link: async () => editorOf(withId(await links.loadAll(), 'l1'), links.update),
    calendar: async () => editorOf(withId(await calendars.loadAll(), 'k1'), calendars.update),
    map: async () => editorOf(withId(await maps.loadAll(), 'm1'), maps.update),
    async 'calendar entry'() {
      const { entries } = withId(await calendars.loadAll(), 'k1')!
      // Saving takes the times as `selectedDateInfos` with real dates, so they are split off from
      // what is edited. Both versions get the same ones and so don't differ in time.
      const { start, end, isAllDay, ...entry } = entries[0]!
      const selectedDateInfos = { isAllDay, startAsRealDate: new Date(start), endAsRealDate: new Date(end) }
      const copy = copyOf(entry)
      const save = () =>
        calendars.saveCalendarEntry('k1', { ...copy, selectedDateInfos }, { ...entry, selectedDateInfos })
      return { copy, save }
    },
    async location() {
      const { entries } = withId(await maps.loadAll(), 'm1')!
      return editorOf(entries[0], (copy, before) => maps.saveMapEntry('m1', copy, before))
    },
    'kind of personal documents': async () => editorOf(withId(await dispatch.loadAll(), 'dd1'), dispatch.update),
    'batch of personal documents': async () =>
      editorOf((await dispatch.loadDocumentDispatchMappings('dd1'))[0], dispatch.updateDocumentDispatchMapping),
    channel: async () => editorOf(withId(await channels.loadChannelsForAdminRealm(), 'c1'), channels.updateChannel),
    async post() {
      const channelWrapper = (await channels.getOrLoadChannelWrapper('c1'))!
      const send = (article: Awaited<ReturnType<typeof posts.loadArticle>>, before: typeof article) =>
        ArticleService.save({ channelWrapper, article, merging: mergePost(before) })
      return editorOf(await posts.loadArticle('c1', 'c1a25'), send)
    },
    async document() {
      const groupId = 'g1'
      // `findDocument` answers without a promise, so the refresh is awaited first. Otherwise a
      // later round could start from the document as it was before the other user's save.
      await documents.refreshAllDocuments(true, 'gd1')
      const documentMetaData = documents.findDocument(groupId, 'gd1')!
      const { details, editor } = await inScreen(() => useDocumentUploadDetailsController({ documentMetaData }, close))
      return { copy: details, save: editor.save }
    },
    async event() {
      const groupWrapper = (await groups.getOrLoadGroupWrapper('g1'))!
      const event = await events.load('g1', 'e3')
      const eventWrapper = EventCacheService.getEventWrapper('g1', 'e3') ?? { event }
      // A cached wrapper can hold an older event, so the loaded fields are written into it and the
      // editor gets both in the same state. With a new wrapper this assigns the event to itself.
      Object.assign(eventWrapper.event, event)
      const editor = await inScreen(() => useEventEditor({ groupWrapper, eventWrapper }, close, event))
      return { copy: editor.event, save: editor.save }
    },
    group: async () =>
      editorOf(await GroupDataService.load('g1'), (copy, before) => groups.changeLook(before, copy, before)),
    'managed group': async () =>
      editorOf(await GroupDataService.load('g4'), (copy, before) => groups.changeManaged(before, copy, before)),
    async 'form template'() {
      const formTemplate = withId(await forms.loadFormTemplatesForAdminRealm(), 't1')!
      const editor = await inScreen(() => useEditTemplateController({ formTemplate }, close, async () => undefined))
      return { copy: editor.template, save: editor.save }
    },
    async 'user group'() {
      const group = withId(await users.loadUserGroupsForAdminRealm(), 'ug1')!
      const editor = await inScreen(() => useEditUserGroupController(group, close))
      return { copy: editor.copy, save: editor.save }
    },
    async 'profile field'() {
      const { tenantConfigProfileFieldResponseList: fields } = await newestRecord()
      const field = fields!.find(({ customFieldId }) => customFieldId === 3)!
      const editor = await inScreen(() => useEditFieldController(field, close))
      return { copy: editor.copy, save: editor.save }
    },
    async profile() {
      const wrapper = await users.reloadUser('u5')
      return editorOf(profileOf(wrapper), (form, before) => saveProfile(wrapper, form, before))
    },
    async configuration() {
      const record = ofSettings.of(await newestRecord())
      // `of` is replaced so that the form starts from the record loaded above. `form.copy.value`
      // is read once: what the test writes is saved as long as the form keeps that object.
      const form = await inScreen(() => useTenantForm(useForm(), { ...ofSettings, of: () => copyOf(record) }))
      return { copy: form.copy.value, save: form.save }
    },
    async 'company sign-in'() {
      // The form has another shape than what is sent: `signInFormOf` makes it from the tenant's
      // record, and `settingsOf` turns it back. `send` returns the merged form, not the answer of
      // the request.
      const load = async () => signInFormOf(await newestRecord())
      const record = await load()
      const send = async (merged: typeof record) => {
        await TenantConfigurationService.saveTenantOauth2Properties(settingsOf(merged))
        return merged
      }
      const options = { ...ofSettings, merge: (await import('@/tenant/mergeChanges')).mergeRecords, load, send }
      const form = await inScreen(() =>
        useTenantForm<typeof record>(useForm(), { ...options, of: () => copyOf(record) }),
      )
      return { copy: form.copy.value, save: form.save }
    },
    async 'legal text'() {
      const opened = vi.fn<typeof ZvModalService.showEditRichText>().mockResolvedValue(null)
      // `editLegalText` opens the dialog itself, so a mock stands in that resolves with null at
      // once. The arguments it was called with hold the old texts and the `save` callback, which
      // the test then uses.
      ZvModalService.showEditRichText = opened
      await editLegalText(legalTexts[0]!)
      const { oldContentLanguages, save } = opened.mock.lastCall![0]
      return editorOf(oldContentLanguages, (texts) => save!(texts))
    },
  }
  const loadForms = async () => (await forms.loadFormTemplatesForAdminRealm()).filter(({ type }) => type === 'form')
  async function loadPosts() {
    const channelWrapper = (await channels.getOrLoadChannelWrapper('c3'))!
    return channels.loadAllArticles(channelWrapper)
  }
  const listOf = <T>(
    load: () => Promise<T[]>,
    reorder: (items: T[]) => Promise<unknown>,
    idOf: (item: T) => unknown,
  ) => ({
    ids: async () => (await load()).map(idOf),
    /** Moves an entry of a list that was opened when its order was `known`. */
    async move(known: unknown[], id: unknown, to: number) {
      // Puts the entries into the order the user had opened, as somebody may have moved one since.
      // An index in `known` then fits `items` too, provided both hold the same ids. With a, b, c,
      // d known, moving d to 2 takes it from index 3 and gives a, b, d, c. `toSorted` makes a new
      // array, so the splice leaves the loaded one alone.
      const items = (await load()).toSorted((a, b) => known.indexOf(idOf(a)) - known.indexOf(idOf(b)))
      const [moved] = items.splice(known.indexOf(id), 1)
      return saveMoves({ known, items: items.toSpliced(to, 0, moved!), idOf, load, reorder })
    },
  })
  // `load` has to give the entries in the order people see, which is why the profile fields are
  // sorted by `position`.
  const lists = {
    links: listOf(links.loadAll, links.reorder, ({ id }) => id),
    channels: listOf(channels.loadChannelsForAdminRealm, channels.reorderChannels, ({ id }) => id),
    posts: listOf(
      loadPosts,
      async (items) => channels.reorderArticles((await channels.getOrLoadChannelWrapper('c3'))!, items),
      ({ article }) => article.id,
    ),
    'form templates': listOf(loadForms, forms.reorderFormTemplates, ({ id }) => id),
    'profile fields': listOf(
      async () =>
        (await newestRecord()).tenantConfigProfileFieldResponseList!.toSorted((a, b) => a.position - b.position),
      AppSystemService.reorderUserProfileCustomFields,
      ({ customFieldId }) => customFieldId,
    ),
  }

  // Loads and prepares now, but saves when the returned function is called. So both clients can
  // have read the group before either sends its list.
  async function addMember(userId: string) {
    const { group } = (await groups.getOrLoadGroupWrapper('g1', true))!
    const wanted = copyOf(group)
    wanted.readerRestriction.userIds.push(userId)
    return () => groups.changeRoles(copyOf(group), wanted, { withOwners: true })
  }
  return { editors, lists, addMember, told }
}

let clients: Awaited<ReturnType<typeof startEditors>>[]
beforeAll(async () => {
  const tenant = backend.tenant()
  const { users, groups } = tenant
  users.get('u2')!.admin = true
  // Gives these records the same two owners before the clients start. An id that the backend lacks
  // makes the loop below throw.
  const owned = [
    groups.get('g1'),
    groups.get('g4'),
    channelsOf(tenant).get('c3'),
    dispatchOf(tenant).definitions.get('dd1'),
  ]
  for (const record of owned) record!.ownerRestriction.userIds = ['u1', 'u2']
  clients = [await backend.openClient('mara', startEditors), await backend.openClient('jonas', startEditors)]
})

// Empties the recorded calls, so that `told` speaks of the running test alone; the mocked answers
// stay. `void` keeps the hook from returning a value, as Vitest takes a returned function for a
// cleanup.
beforeEach(() => void vi.clearAllMocks())

type Fields = Record<string, unknown>
/**
 * Gives the object that holds the field and the field's name, so that callers can read and write
 * it. `types.0.names.en` gives the `names` of the first type and `en`; a path without a dot gives
 * the record itself. A missing step on the way throws.
 */
const placeOf = (record: object, path: string) => {
  const keys = path.split('.')
  const name = keys.pop()!
  return [keys.reduce((value, key) => value[key] as Fields, record as Fields), name] as const
}

/** With two fields that people write; who replaces somebody else's words in the first one is asked. */
const kinds = [
  ['link', 'names.en', 'urls.en'],
  ['calendar', 'names.en', 'types.0.names.en'],
  ['calendar entry', 'names.en', 'locations.en'],
  ['map', 'names.en', 'types.0.names.en'],
  ['location', 'infos.en.title', 'infos.en.address'],
  ['kind of personal documents', 'title.en', 'documentMarker'],
  ['batch of personal documents', 'title.en', 'documentMarker'],
  ['channel', 'names.en', 'descriptions.en'],
  ['post', 'languages.de.heading', 'languages.de.subHeading'],
  ['document', 'title', 'comment'],
  ['event', 'name', 'description'],
  ['group', 'name', 'description'],
  ['managed group', 'name', 'description'],
  ['form template', 'title.en', 'stateMessages.L1.en'],
  ['user group', 'title.en', 'description.en'],
  ['profile field', 'names.en', 'names.de'],
  ['profile', 'firstname', 'values.8'],
  ['configuration', 'title', 'supportPhone'],
  ['company sign-in', 'tenantId', 'clientId'],
  ['legal text', 'de', 'en'],
] as const
/**
 * Resolves when both have opened the record, so that neither starts from the other's save of the
 * same round.
 */
const openAll = (kind: string) => Promise.all(clients.map(({ editors }) => editors[kind]!()))

// The first client writes the first field, the second client the other one. If a save sent the
// record just as it was opened, the later one would put back the field of the other user.
it.each(kinds)('two administrators save different fields of one %s at the same moment', async (kind, ...fields) => {
  const open = () => openAll(kind)
  for (let round = 1; round <= ROUNDS; round++) {
    // Round 2 writes values that end in 2/0 and 2/1, so what an earlier round saved can't pass for
    // the present one.
    const values = fields.map((_, at) => `https://demo.example/${round}/${at}`)
    const opened = await open()
    for (const [at, { copy }] of opened.entries()) {
      const [part, name] = placeOf(copy, fields[at]!)
      part[name] = values[at]
    }
    await Promise.all(opened.map((editor) => editor.save()))
    // Both clients open it again and have to see both values. That catches a client that keeps its
    // former state as well as a change lost on the server.
    for (const { copy } of await open())
      expect(
        fields.map((path) => {
          const [part, name] = placeOf(copy, path)
          return part[name]
        }),
      ).toEqual(values)
  }
  // The calls add up over all rounds: neither user may have been told of an error or asked about a
  // conflict in any of them.
  expect(clients.map(({ told }) => told())).toEqual([[], []])
})

const withoutWords = ['profile', 'company sign-in']
it.each(kinds.filter(([kind]) => !withoutWords.includes(kind)))(
  'of two who write the same text of one %s at the same moment the second is asked',
  async (kind, field) => {
    const opened = await openAll(kind)
    for (const [at, { copy }] of opened.entries()) {
      const [part, name] = placeOf(copy, field)
      part[name] = `https://demo.example/by/${at}`
    }
    await Promise.all(opened.map((editor) => editor.save()))
    // Counted over both clients, since it isn't fixed whose save comes second. A question to both,
    // or an error beside the question, would make it 2.
    expect(clients.flatMap(({ told }) => told())).toHaveLength(1)
  },
)

it.each(['links', 'channels', 'posts', 'form templates', 'profile fields'] as const)(
  'two administrators move different %s at the same moment, and both moves hold',
  async (kind) => {
    const [one, other] = clients.map(({ lists }) => lists[kind])
    for (let round = 1; round <= ROUNDS; round++) {
      const known = await one!.ids()
      // With a, b, c, d, e known, one client moves b to the front and the other moves e to index
      // 3, just before d. Both together give b, a, c, e, d, and the next round starts from there.
      // The list needs three entries or more, or the second would also be the last.
      const [second, last] = [known[1], known.at(-1)]
      await Promise.all([one!.move(known, second, 0), other!.move(known, last, known.length - 2)])
      const moved = await one!.ids()
      expect([moved[0], moved.indexOf(last) < moved.length - 1]).toEqual([second, true])
    }
  },
)

it('of two who add somebody to a group at the same moment neither takes the other one out', async () => {
  const added = ['u20', 'u21']
  const saves = await Promise.all(clients.map(({ addMember }, at) => addMember(added[at]!)))
  await Promise.all(saves.map((save) => save()))
  // Read from the backend and not through a client, which could show a list of its own. The group
  // may have other members too.
  expect(backend.tenant().groups.get('g1')!.readerRestriction.userIds).toEqual(expect.arrayContaining(added))
})
