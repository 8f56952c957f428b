/*
 * Serves maps and their locations under '/mapview' and keeps them in step with the profile fields
 * they refer to. The general record calls do the storing and ask `read` what a written map holds,
 * while separate entry calls write single locations into the same records. People's locations are
 * worked out for each answer in `complete` and go into a copy, so they are never stored with the
 * map.
 */
import { Hono } from 'hono'
import type { MapEntry, MapEntryInfo, MapLocationType, MapView } from '@/place/data/Map'
import type { Whole } from '@/shell/records'
import { byLanguage, nameFrom, recordOf, refuse, textOf, type CallEnv } from '../frame/call'
import { addEntryCalls, typesFrom } from '../content/entryCalls'
import { recordCalls } from '../content/recordCalls'
import { noteEdit } from '../frame/edits'
import { addRights } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { NO_FIELD, onDeletedField } from '../user/profile'
import { userLocations } from './userLocations'

const { calls, recordsOf, writableRecordOfCall } = recordCalls<MapView>({
  kind: 'maps',
  prefix: 'm',
  read(body, before, roles) {
    const sent = Array.isArray(body.types) ? body.types : []
    // `index` leads back to what was sent, so `typesFrom` has to keep number and order.
    const types = typesFrom(sent, before?.types).map((type, index): Whole<Omit<MapLocationType, 'tempId'>> => {
      const multiSelectAttributeId = textOf(sent[index].multiSelectAttributeId) || undefined
      return { ...type, multiSelectAttributeId }
    })
    // Settled when the map is made: a later write can't turn it on or off. The field is read from
    // each write, and a number such as 2 becomes '2'.
    const userLocationEnabled = before?.userLocationEnabled ?? body.userLocationEnabled === true
    const customFieldId = userLocationEnabled ? String(body.customFieldId ?? '') || undefined : undefined
    return {
      types,
      userLocationEnabled,
      customFieldId,
      entries: before?.entries ?? [],
      ...roles,
    }
  },
  // Only users whom it names see a map that shows where people are.
  isInternal: ({ userLocationEnabled }) => Boolean(userLocationEnabled),
  complete: (tenant, map, user) =>
    map.userLocationEnabled && user ? { ...map, entries: [...map.entries, ...userLocations(tenant, user, map)] } : map,
})

export const mapsOf = recordsOf

/**
 * Limits are included, and 0 is a valid value. NaN fails the comparison and text fails the type
 * check.
 */
const isWithin = (value: unknown, limit: number): value is number =>
  typeof value === 'number' && Math.abs(value) <= limit

function infoFrom(value: unknown): Whole<MapEntryInfo> {
  const { latitude, longitude, ...texts } = recordOf(value)
  const [title, address] = [nameFrom(texts.title), nameFrom(texts.address)]
  if (!title || !address) refuse(400, 'title and address are needed')
  if (!isWithin(latitude, 90) || !isWithin(longitude, 180)) return refuse(400, 'nobody knows where it is')
  return {
    title,
    address,
    latitude,
    longitude,
    phone: textOf(texts.phone) || undefined,
    email: textOf(texts.email) || undefined,
    link: textOf(texts.link) || undefined,
    description: textOf(texts.description) || undefined,
  }
}

/** Those of users come from their profiles. */
type WrittenEntry = Omit<MapEntry, 'userId' | 'automatic'>
// A location in a single language is enough, but one with none is refused.
addEntryCalls<WrittenEntry, MapView>(calls, writableRecordOfCall, (body) => {
  const infos = byLanguage(body.infos, infoFrom)
  return Object.keys(infos).length ? { infos } : refuse(400, 'a location needs a title')
})

/**
 * Hono's `route` takes over the routes that exist at this moment, so the entry calls must have
 * been added above.
 */
export const mapService = new Hono<CallEnv>().route('/mapview', calls)

export function startMaps(tenant: Tenant) {
  addRights(tenant, ['MO', 'MA', 'MR'], mapsOf(tenant), 'mapEnabled')
  // Without `options` the whole field is gone; with them, only those options are.
  onDeletedField(tenant, (fieldId, options) => {
    for (const map of mapsOf(tenant).values()) {
      const types = map.types.filter(({ multiSelectAttributeId: option = '' }) => options?.includes(option))
      // Passes over maps with another field, and those where no type used a deleted option. If
      // field 2 loses option '12', the demo map m2 changes only its type m2t2.
      if (map.customFieldId !== String(fieldId) || (options && !types.length)) continue
      if (!options) map.customFieldId = String(NO_FIELD)
      for (const type of types) delete type.multiSelectAttributeId // locations may have it, too
      noteEdit(map)
    }
  })
}
