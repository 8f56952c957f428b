/*
 * Drives the language service with the real text tables and checks what a switch leaves behind:
 * texts, the class on the body, dates and the event. The tests share one service whose state
 * outlives them, so English is put back before each. The start test imports a new copy for each
 * row instead, since a start begins with no language in use.
 */
import { nativeLanguageNames } from './nativeLanguageNames'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import english from '../../../i18n/json/en.json'
import { appEvents } from '../events'
import { dayjs } from './dates'
import { t, tHtml } from './texts'
import { ZvDateFormatService } from './ZvDateFormatService'
import { ZvLanguageService } from './ZvLanguageService'

/**
 * The listener keeps pushing into this same array, so it is emptied in place, not replaced.
 */
const changes: string[] = []
appEvents.on('language:changed', (language) => changes.push(language))

beforeEach(async () => {
  await ZvLanguageService.setLanguage('en')
  changes.length = 0
})
afterEach(() => vi.restoreAllMocks())

// A signed-in user's language comes first, then the one in the old record, the visitor's choice,
// the browser's and English. Of pl-PL, pl, de-DE and en-US the first that begins with de or en is
// de-DE: German.
test.each([
  ['fr-FR', 'en'],
  ['en-GB', 'en'],
  ['de-AT', 'de'],
  ['pl-PL pl de-DE en-US', 'de'],
  ['de-AT', 'en', 'en'],
  ['en-GB', 'de', 'de'],
  ['en-GB', 'de', 'en', 'de'],
  ['en-GB', 'de', 'en', undefined, 'de'],
])(
  'a browser in %s starts in %s when its visitor has chosen %s, its user %s, or %s before an update',
  async (browserLanguages, expected, chosen?, ofUser?, inRecord?) => {
    vi.resetModules()
    localStorage.clear()
    if (ofUser) localStorage.setItem('zv.userLanguage', JSON.stringify(ofUser))
    // The search must pass over languageTranslation: its pattern wants the closing quote right
    // after language.
    const record = { user: { id: 'u1', language: inRecord, languageTranslation: 'en' } }
    if (inRecord) localStorage.setItem('zv.currentUserWrapper', JSON.stringify(record))
    if (chosen) ZvLanguageService.keepForVisitors(chosen)
    const languages = browserLanguages.split(' ')
    vi.spyOn(navigator, 'language', 'get').mockReturnValue(languages[0]!)
    vi.spyOn(navigator, 'languages', 'get').mockReturnValue(languages)
    const fresh = (await import('./ZvLanguageService')).ZvLanguageService
    expect(fresh.getLanguage()).toBe(expected)
    await fresh.start()
    expect(document.documentElement.lang).toBe(expected)
    expect(document.body.className).toBe(`zv-lang-${expected}`)
  },
)

test('a switch changes texts on screen, page and dates, and tells of it once', async () => {
  const label = computed(() => t('common.button.cancel'))
  expect(label.value).toBe('Cancel')

  // Both calls start loading, but the second raises the count of switches, so the first gets false
  // and sends nothing. The next two stop early: German is in use by then, and undefined stands for
  // it.
  await Promise.all([ZvLanguageService.setLanguageAndNotify('de'), ZvLanguageService.setLanguageAndNotify('de')])
  await ZvLanguageService.setLanguageAndNotify('de')
  await ZvLanguageService.setLanguageAndNotify(undefined)

  expect(label.value).toBe('Abbrechen')
  expect(dayjs('2024-03-05').format('MMM')).toBe('Mär')
  expect(document.body.className).toBe('zv-lang-de')
  expect(changes).toEqual(['de'])
  expect([ZvLanguageService.getFallbackLanguage(), ZvLanguageService.is24Hour()]).toEqual(['en', true])
})

test('dates on screen are written anew for whoever travels with the app open', async () => {
  await ZvLanguageService.start()
  const write = vi.fn<() => string>(() => ZvDateFormatService.formatTime('2027-01-02T18:00:00Z'))
  const deadline = computed(write)
  const writesAfter = (offset: number) => {
    vi.spyOn(Date.prototype, 'getTimezoneOffset').mockReturnValue(offset)
    document.dispatchEvent(new Event('visibilitychange'))
    void deadline.value
    return write.mock.calls.length
  }
  // The first read computes once. The second finds the same -60 and gets the cached value; 300
  // differs, so the language ref is triggered and the time is written again.
  expect([-60, -60, 300].map(writesAfter)).toEqual([1, 1, 2])
  vi.restoreAllMocks()
})

test('the last choice wins when switches overtake each other', async () => {
  // Still loading when English is asked for. That call finds English in use and just raises the
  // count, which makes the German switch give up.
  const toGerman = ZvLanguageService.setLanguageAndNotify('de')
  await ZvLanguageService.setLanguageAndNotify('en')
  await toGerman
  expect(ZvLanguageService.getLanguage()).toBe('en')
  expect(changes).toEqual([])
})

test('a language without texts is refused and the old one stays whole', async () => {
  // The tables load before anything else changes, so a failure there leaves page, texts and dates
  // alone.
  await expect(ZvLanguageService.setLanguageAndNotify('fr')).rejects.toThrow('fr_tenant')
  expect(document.body.className).toBe('zv-lang-en')
  expect(t('common.button.cancel')).toBe('Cancel')
  expect(changes).toEqual([])
})

test('formal address changes its own German texts only, and ends with a switch', async () => {
  const key = 'signin.error.password.minlength'
  await ZvLanguageService.activateFormallyLanguage()
  expect(t(key)).toBe(english[key])

  await ZvLanguageService.setLanguage('de')
  expect(t(key)).toContain('Dein Passwort')
  await ZvLanguageService.activateFormallyLanguage()
  expect(t(key)).toContain('Ihr Passwort')
  expect(t('common.button.cancel')).toBe('Abbrechen')

  // setLanguageAndNotify would stop here, as German is in use; setLanguage puts the tables in use
  // anew, without the formal one.
  await ZvLanguageService.setLanguage('de')
  expect(t(key)).toContain('Dein Passwort')
})

test('what is printed for others speaks their language, and the screen goes on in the own one', async () => {
  const key = 'signupinstructions.header'
  const label = computed(() => t(key))
  const writeFor = await ZvLanguageService.loadForReaders(true)
  const written = ['de', 'en', 'fr', undefined].map((language) =>
    writeFor(language, () => `${ZvLanguageService.getLanguage()} ${t(key)}`),
  )
  const own = 'en You are invited.'
  expect(written).toEqual(['de Sie sind eingeladen.', own, own, own])
  const informally = await ZvLanguageService.loadForReaders()
  expect(informally('de', () => t(key))).toBe('Du bist eingeladen.')
  const fail = () => {
    throw new Error('half-way')
  }
  // The error passes through, and the finally blocks still put the screen's language and tables
  // back.
  expect(() => informally('de', fail)).toThrow('half-way')
  expect([label.value, t(key), ZvLanguageService.getLanguage()]).toEqual([english[key], english[key], 'en'])
  await ZvLanguageService.setLanguage('de')
  // Polish falls back to English, while undefined keeps the language in use. With the screen in
  // English, as above, the two can't be told apart.
  expect(['pl', undefined].map((language) => informally(language, () => t(key)))).toEqual([
    'You are invited.', // with the names of the buttons that they will see
    'Du bist eingeladen.',
  ])
})

test('what users wrote stays as it is, also as markup', () => {
  // A replacement string would read $& as the match; here a function supplies the value, and what
  // it returns isn't searched for {{ name }} again.
  const name = `<b>O'Neil</b> $& $t(common.button.cancel) {{ name }}`
  expect(t('contacts.notification.save_success_as', { name })).toBe(`Contact saved as “${name}”`)
  const shown = document.createElement('p')
  shown.innerHTML = tHtml('contacts.notification.save_success_as', { name })
  expect([shown.textContent, shown.childElementCount]).toEqual([`Contact saved as “${name}”`, 0])
})

test('a name that turns the direction of its letters turns nothing behind it', () => {
  // U+202E would turn the rest of the sentence, too; U+2068 and U+2069 around the name keep it
  // inside.
  const name = '\u202Egnirps'
  expect(t('contacts.notification.save_success_as', { name })).toBe(`Contact saved as “\u2068${name}\u2069”`)
})

test('an empty text counts, an unknown key shows itself', () => {
  expect(t('events.popup.body.publish_event_poll')).toBe('')
  expect(t('nobody.wrote.this' as never)).toBe('nobody.wrote.this')
})

test('every language that texts can be translated into has its own name', () => {
  const translated = Object.keys(english).filter((key) => key.startsWith('common.language.'))
  const codes = Object.keys(nativeLanguageNames)
  expect(codes.map((code) => `common.language.${code}`).sort()).toEqual(translated.sort())
})
