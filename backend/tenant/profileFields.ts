/*
 * Lets an organisation create, change, delete and order its custom profile fields. What an editor
 * sends passes through fieldFrom and optionFrom before it reaches the list in the tenant's
 * properties. People's values lie in slots by field number, and numbers are given again after a
 * deletion. Deleting a field or some of its options therefore goes through dropValues, which
 * clears the values, and then forgetField, which clears the rules that name them.
 */
import type { MultiSelectAttribute, UserProfileCustomField } from '@/tenant/TenantProperties'
import type { Dated, Id, Whole } from '@/shell/records'
import {
  flagsOf,
  protectionOf,
  recordOf,
  recordsIn,
  refuse,
  ruleOf,
  textOf,
  textsByLanguage,
  type Sent,
} from '../frame/call'
import { arrange, edit, noteEdit } from '../frame/edits'
import { short } from '../frame/ownAddress'
import { newId, now, ownRecords, touch, type Tenant } from '../frame/tenant'
import {
  fieldNamed,
  fieldsOf,
  forgetInRule,
  isSuperiorBy,
  isSuperiorByProfile,
  tellDeletedField,
} from '../user/profile'
import { allRegistrations } from '../user/registrations'
import { presentUsers, slotOf } from '../user/users'

const types = ['text', 'multi-select', 'email', 'tel', 'url', 'longitude-latitude'] as const
/**
 * Field numbers run from 1 to this one, so an organisation can have ten fields at most.
 */
const SLOTS = 10

type Option = Whole<Omit<MultiSelectAttribute, 'tempIdUntilEntityWasSaved'>>
/**
 * An option without an id is new and gets one. A position that is missing, zero or not a number
 * falls back to the place in the list: the third option gets 3.
 */
function optionFrom(sent: Sent, index: number, origin: string): Option {
  const picture = textOf(recordOf(sent.imageUrls).en)
  return {
    multiSelectAttributeId: textOf(sent.multiSelectAttributeId) || newId('o'),
    names: textsByLanguage(sent.names),
    position: Number(sent.position) || index + 1,
    imageUrls: picture ? { en: short(origin, picture) } : undefined,
    readProtection: protectionOf(sent.readProtection),
    writeProtection: protectionOf(sent.writeProtection),
    ...flagsOf(sent, ['executeFunctionSetRoleSuperior', 'executeFunctionEnableFlagCanBeFoundByAllUsers']),
    outboundAuthenticationMapping: textOf(sent.outboundAuthenticationMapping) || undefined,
  }
}

type Field = Whole<Omit<UserProfileCustomField, 'cmId' | 'createdAt' | keyof Dated>>
function fieldFrom(sent: Sent, customFieldId: number, origin: string): Field {
  // An unknown type is refused before anything is built or stored. The search returns the
  // constant's own member, which narrows the sent value to a known type.
  const type = types.find((known) => known === sent.type) ?? refuse(400, 'unknown field type')
  const options = recordsIn(sent.multiSelectAttributes)
  return {
    customFieldId,
    position: Number(sent.position) || customFieldId,
    names: textsByLanguage(sent.names),
    type,
    ...flagsOf(sent, ['enabled', 'mandatory', 'unique', 'refId', 'multiFactorAuth']),
    readProtection: protectionOf(sent.readProtection),
    writeProtection: protectionOf(sent.writeProtection),
    outboundAuthenticationMapping: textOf(sent.outboundAuthenticationMapping) || undefined,
    visibility: ruleOf(sent.visibility),
    multiSelectAttributes:
      type === 'multi-select' ? options.map((option, index) => optionFrom(option, index, origin)) : undefined,
  }
}

function replaceFields(tenant: Tenant, fields: UserProfileCustomField[]) {
  tenant.properties.tenantConfigProfileFieldResponseList = fields
}

/** Lets nothing go by a field any more whose number can be another one's, or by deleted options of one. */
function forgetField(tenant: Tenant, customFieldId: number, deleted?: Id[]) {
  // Only fields for which forgetInRule returns a rule are rewritten and noted as edited; the
  // others keep their state.
  for (const field of fieldsOf(tenant)) {
    const visibility = forgetInRule(field.visibility, customFieldId, String, deleted)
    if (!visibility) continue
    field.visibility = visibility
    noteEdit(field)
  }
  tellDeletedField(tenant, customFieldId, deleted)
}

type Options = UserProfileCustomField['multiSelectAttributes']
const idsOf = (options: Options = []) => options.map(({ multiSelectAttributeId }) => multiSelectAttributeId)

/**
 * Takes the value of a deleted field, or deleted options of one, from everybody with the role that came by them, and out of
 * all that goes by them.
 */
function dropValues(tenant: Tenant, gone: UserProfileCustomField, deleted?: Id[]) {
  const slot = slotOf(gone.customFieldId)
  // People who are still registering can have values as well. Registrations without a newcomer add
  // nothing to the list.
  const registering = allRegistrations(tenant).flatMap(({ newcomer }) => newcomer ?? [])
  for (const user of [...tenant.users.values(), ...registering]) {
    // Without `deleted` the whole value goes: '2,12' leaves an empty list. With ['12'] it leaves
    // ['2'].
    const left = user[slot]?.split(',').filter((option) => deleted && !deleted.includes(option))
    // Skips whoever has no value here or loses nothing, so that their `lastModified` does not
    // move.
    if (!left || left.join(',') === user[slot]) continue
    // Has to be asked before the value changes, since afterwards nothing shows that the role came
    // from here.
    const wasSuperior = isSuperiorBy(user, gone)
    user[slot] = left.join(',') || undefined
    // The role stays if another value still gives it. This check reads the tenant's current
    // fields, so callers must have updated the list before.
    if (wasSuperior && !isSuperiorByProfile(tenant, user)) user.superior = false
    touch(user)
  }
  forgetField(tenant, gone.customFieldId, deleted)
}

/** The numbers of deleted fields, the last one at the end: open editors and imports may still go by them. */
const freedOf = ownRecords('freedFields', (): number[] => [])

export function createField(tenant: Tenant, sent: Sent, origin: string) {
  const cmId = textOf(sent.cmId) || undefined
  // `cmId` recognises a creation that is sent twice: the field of the first time is left out of
  // the others and so replaced, not doubled.
  const others = fieldsOf(tenant).filter((field) => !cmId || field.cmId !== cmId)
  const used = others.map((field) => field.customFieldId)
  const freed = freedOf(tenant)
  const unused = Array.from({ length: SLOTS }, (_, index) => index + 1).filter((id) => !freed.includes(id))
  // Numbers that were never freed come first, then freed ones, the longest free first. With 1 and
  // 2 in use and 3 and 5 freed, the next is 4; 3 is given again only once 10 is taken. A reused
  // number stays in `freed`, and the check against `used` passes over it.
  const id = [...unused, ...freed].find((free) => !used.includes(free)) ?? refuse(400, 'no field left')
  const sentBefore = fieldsOf(tenant).find((field) => !others.includes(field))
  const createdAt = sentBefore?.createdAt ?? new Date(now()).toISOString()
  // An editor that was open can have named the deleted one once more.
  if (!sentBefore) forgetField(tenant, id)
  // Keeps `cmId` for the next repeat, and `createdAt` from the first time, because open editors
  // name the field by it.
  replaceFields(tenant, [...others, { ...fieldFrom(sent, id, origin), cmId, createdAt }])
}

/**
 * The number alone is not enough, as it may have passed to a later field; `createdAt` tells the
 * two apart.
 */
const findField = (tenant: Tenant, id: number, createdAt: unknown) =>
  fieldNamed(tenant, id, createdAt) ?? refuse(404, 'no such field')

export function updateField(tenant: Tenant, customFieldId: number, sent: Sent, origin: string) {
  const old = findField(tenant, customFieldId, sent.createdAt)
  // The old type is spread last, so a sent one has no effect: stored values would not fit another
  // type.
  const field = fieldFrom({ ...sent, type: old.type }, customFieldId, origin)
  // Checked before anything changes, and only when `unique` is being turned on.
  if (field.unique && !old.unique && valuesRepeat(tenant, field)) refuse(409, 'values repeat')
  const left = idsOf(field.multiSelectAttributes)
  // Must come before the edit, which overwrites the old options. An option that is left out, or
  // sent without its id, counts as deleted.
  const gone = old.multiSelectAttributes?.filter((option) => !left.includes(option.multiSelectAttributeId))
  // Changes the same object, and keys that are undefined in `field` clear the old value. With
  // `cmId` gone, a late repeat of the creation cannot overwrite this edit.
  edit(old, sent, () => Object.assign(old, field, { cmId: undefined }))
  // The copy holds only the deleted options, so that dropValues asks whether the superior role
  // came from one of these.
  if (gone?.length) dropValues(tenant, { ...old, multiSelectAttributes: gone }, idsOf(gone))
}

function valuesRepeat(tenant: Tenant, { customFieldId }: UserProfileCustomField) {
  // People without a value are left out, so several empty ones are no repetition. '7', '7' and '9'
  // make a set of 2 from 3 values: they repeat.
  const values = presentUsers(tenant).flatMap((user) => user[slotOf(customFieldId)] ?? [])
  return new Set(values).size < values.length
}

/** Removes a field with everybody's values, and from all that names it: a later field may get its slot. */
export function deleteField(tenant: Tenant, customFieldId: number, createdAt?: string) {
  const gone = findField(tenant, customFieldId, createdAt)
  // The field leaves the list first, so that dropValues no longer counts it when it decides who
  // stays a superior.
  replaceFields(
    tenant,
    fieldsOf(tenant).filter((field) => field !== gone),
  )
  dropValues(tenant, gone)
  const freed = freedOf(tenant)
  // Changes the kept array in place and moves the number to the end: deleting 3 turns [3, 5] into
  // [5, 3].
  freed.splice(0, freed.length, ...freed.filter((id) => id !== customFieldId), customFieldId)
}

/**
 * The ids to look up are strings, so the numbers are converted for the comparison; an unknown id
 * finds nothing.
 */
export const orderFields = (tenant: Tenant, orders: unknown) =>
  arrange(orders, 'customFieldId', (id) => fieldsOf(tenant).find(({ customFieldId }) => String(customFieldId) === id))
