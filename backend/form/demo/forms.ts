/*
 * Fills a tenant with sample forms in many stages of their way. `addForms` stores the templates
 * first, because every form is built from a stored template by `formAfter`, which adds answers and
 * derives state and history from a list of steps. Single forms are written out one by one, whereas
 * a sending consists of an original and one copy for each recipient, whose progress follows from
 * their position in the list. All of it ends up in the maps of `formsOf(tenant)`.
 */
import type { FlowState, FormAnswer } from '@/form/data/Form'
import type { Id } from '@/shell/records'
import { day, isoMoment } from '../../frame/moments'
import { people } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { draftOf, formsOf, type StoredForm } from '../forms'
import { templates } from './templates'

/**
 * Answers by the id of their item, as the template defines it; an id that the template lacks has
 * no effect.
 */
type Answers = Record<Id, FormAnswer>
/** The steps of a form: where it went, who sent it there, and when. */
type Steps = [to: FlowState, by: Id, when: string][]

/** The people on one of the template's lists. Whoever is put there gets the form, too. */
const sentTo = (listId: Id, ...userIds: Id[]) => ({ L1: { ...people(...userIds), listId } })

/** A form as it stands after some steps. */
function formAfter(tenant: Tenant, id: Id, templateId: Id, by: Id, answers: Answers, steps: Steps): StoredForm {
  // The template must already be stored under this id. Each step starts where the one before
  // ended: L1 and CONFIRM give the histories INIT to L1 and L1 to CONFIRM. Without steps the form
  // stays in INIT with an empty history.
  const draft = draftOf(formsOf(tenant).templates.get(templateId)!, id, by)
  return {
    ...draft,
    items: draft.items.map((item) => ({ ...item, ...answers[item.id!] })),
    flowState: steps.at(-1)?.[0] ?? 'INIT',
    histories: steps.map(([to, userId, when], index) => ({
      from: steps[index - 1]?.[0] ?? 'INIT',
      to,
      userId,
      createdAt: isoMoment(when),
    })),
  }
}

function addSingleForms(tenant: Tenant) {
  const { forms } = formsOf(tenant)
  // The form's id, first in the list, is also its key in the map.
  const add = (receivers: StoredForm['receivers'], ...form: [Id, Id, Id, Answers, Steps]) =>
    forms.set(form[0], { ...formAfter(tenant, ...form), receivers })
  const holiday = (from: number, until: number, kind: string): Answers => ({
    t1from: day(from),
    t1until: day(until),
    t1kind: { value: kind },
  })
  // Checkbox answers keep one place for each choice, with null where it is not ticked: here the
  // first and third are.
  const damage: Answers = {
    t2place: { value: 'Kai 4' },
    t2what: { values: ['t2what1', null, 't2what3'] },
    t2urgent: { value: 4 },
  }
  const lead = sentTo('t1lead', 'u1', 'u4') // u4 has stood in for the team lead
  add(lead, 'f11', 't1', 'u2', holiday(20, 27, 't1kind1'), [['L1', 'u2', '200']])
  add(lead, 'f12', 't1', 'u5', holiday(-20, -18, 't1kind2'), [
    ['L1', 'u5', '40 09:10'],
    ['CONFIRM', 'u4', '39 08:20'],
  ])
  add(sentTo('t1office', 'u2'), 'f13', 't1', 'u4', holiday(40, 54, 't1kind1'), [['L1', 'u4', '2 16:30']])
  add({ L1: people('u2'), L2: people('u1') }, 'f21', 't2', 'u4', { ...damage, t2cost: { value: '450 EUR' } }, [
    ['L1', 'u4', '16 07:50'],
    ['L2', 'u2', '15 10:00'],
    ['CONFIRM', 'u1', '14 11:20'],
  ])
  // No steps and no receivers: a draft that u4 has not sent yet.
  add({}, 'f22', 't2', 'u4', { t2place: { value: 'Halle 2' } }, [])
  add(sentTo('t4desk', 'u1'), 'f41', 't4', 'u5', { t4text: { value: 'Mehr Licht am Kai, bitte!' } }, [
    ['L1', 'u5', '3 12:00'],
  ])
  add({ L1: people('u2') }, 'f51', 't5', 'u4', { t5what: { value: 't5what3' }, t5size: { value: 'L' } }, [
    ['L1', 'u4', '6 09:00'],
    ['CANCEL', 'u2', '4 14:15'],
  ])
}

/** How far the recipients have come, in turn. */
const progress = ['confirm', 'unread', 'confirm', 'read', 'inWork', 'confirm', 'cancel'] as const

/** u3 has sent it to the people named and to some more. */
function addSending(tenant: Tenant, templateId: Id, when: string, answers: Answers[], u4HasAnswered = false) {
  const { forms, sendings } = formsOf(tenant)
  // The digits make the ids: "t6" gives the original "s6" and copies such as "f6u2".
  const number = templateId.slice(1)
  const original = formAfter(tenant, `s${number}`, templateId, 'u3', {}, [['L1', 'u3', when]])
  const isCampaign = original.type === 'campaign'
  const userIds = ['u2', 'u5', 'u10', 'u11', 'u13', 'u14', 'u16', 'u17', 'u18', 'u19', 'u21', 'u23', 'u24', 'u25']
  const copyFor = (userId: Id, index: number): StoredForm => {
    // The turns repeat after seven people, so those at 6 and 13 cancel, except in a campaign,
    // where they confirm instead.
    const turn = progress[index % progress.length]!
    const state = turn === 'cancel' && isCampaign ? 'confirm' : turn
    const steps: Steps = [['L1', 'u3', when]]
    if (state === 'confirm' || state === 'cancel')
      steps.push([state === 'confirm' ? 'CONFIRM' : 'CANCEL', userId, `${1 + (index % 3)} 10:${10 + index}`])
    // Whoever cancels gets a closing step but neither answers nor `workedAt`.
    const isTouched = state === 'confirm' || state === 'inWork'
    const answer = isTouched ? answers[index % answers.length]! : {}
    return {
      ...formAfter(tenant, `f${number}${userId}`, templateId, 'u3', answer, steps),
      sendingId: original.id,
      receivers: { L1: people(userId) },
      openedAt: state === 'unread' ? undefined : isoMoment('3 09:00'),
      workedAt: isTouched ? isoMoment('3 09:05') : undefined,
    }
  }
  // Place 0 makes u4 confirm with the first answers, place 1 leaves the copy unread.
  const copies = [...userIds.map(copyFor), copyFor('u4', u4HasAnswered ? 0 : 1)]
  for (const copy of copies) forms.set(copy.id, copy)
  sendings.set(original.id, { original, formIds: copies.map(({ id }) => id) })
}

/** All templates, what waits for u4, and what has become of earlier forms. */
export function addForms(tenant: Tenant) {
  for (const template of templates()) formsOf(tenant).templates.set(template.id, template)
  addSingleForms(tenant)
  addSending(tenant, 't6', '5 08:00', [{ t6yes: { values: ['t6yes1'] } }])
  addSending(tenant, 't7', '4 09:30', [
    { t7how: { value: 't7how1' }, t7taste: { value: 7 } },
    { t7how: { value: 't7how2' }, t7taste: { value: 0 }, t7wish: { value: 'Mehr Gemüse' } },
  ])
  // One column number for each row, in order: `feels(1, 1, 2)` picks column 1 for the first two
  // rows and column 2 for the third. The ids must be those that `question` makes for the grid.
  const feels = (...columns: number[]): Answers => ({
    t8climate: { values: columns.map((n, row) => ({ rowId: `t8climater${row + 1}`, columnId: `t8climatec${n}` })) },
  })
  addSending(tenant, 't8', '6 11:00', [feels(1, 1, 2), feels(2, 1, 3)], true)
}
