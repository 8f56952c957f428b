/*
 * Mounts two components with made-up data and compares the sentences they show about people: the
 * head and groups of the participants dialog, and the vote count of an event. The expected texts
 * are literal English, so the language is set once before the first test runs.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { EventService } from '../data/EventService'
import EventPeople from '../show/EventPeople.vue'
import Participants from './Participants.vue'

beforeAll(() => ZvLanguageService.setLanguage('en'))
const global = { plugins: [Quasar] }

test('the list of those who come counts them, their guests and who is still to register apart', async () => {
  // The class has just these two methods, so a component that calls another one of an observer
  // fails in this test.
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // Somebody without additionalParticipants brings no guests, so a and b give "2 going +2". Of the
  // three in NONE, e is left out for enabled: false, and d is the one not registered yet.
  vi.spyOn(EventService, 'getParticipants').mockReturnValue({
    JOIN: [{ userId: 'a', additionalParticipants: 2 }, { userId: 'b' }],
    DECLINE: [],
    NONE: [
      { userId: 'c', smallProfile: {} },
      { userId: 'd', smallProfile: { isInvited: true } },
      { userId: 'e', smallProfile: { enabled: false } },
    ],
  } as never)
  const parameters = { eventWrapper: { event: { options: {} } }, members: [] } as never
  const dialog = mount(Participants, { props: { parameters, closeModal: undefined }, global })
  const head = () => dialog.get('.zv-participants__head').text().replace(/\s+/g, ' ')
  expect(head()).toBe('2 going +2')
  expect(dialog.text()).toContain('No reply (2)')
  await dialog.get('[value=NONE]').setValue()
  expect(head()).toBe('2 without a reply 1 of them not registered yet')
})

test.each([
  [1, 6, '1/6 people have voted'],
  [1, 1, '1/1 person has voted'],
])('%i of %i votes read as a sentence', (votes, all, text) => {
  const voters = Array.from({ length: votes }, (_, userId) => ({ userId: String(userId) }))
  const show = { wrapper: { value: {} }, event: { value: {} }, isPoll: { value: true } }
  const props = { show: { ...show, voters: { value: voters }, electorateCount: { value: all } } as never }
  // Hair spaces in the rendered text are removed, so that the expectation can be written with
  // plain characters.
  expect(mount(EventPeople, { props, global }).get('span').text().replaceAll('\u200A', '')).toBe(text)
})
