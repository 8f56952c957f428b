/*
 * Keeps what people set for their own account and serves the calls that read and change it. The
 * handlers go through own, which ties the call to the signed-in user and hands out the present
 * settings with a function to change them. Notifications, devices, the calendar feed and the daily
 * report lie in a record per user, which is first written on a change. Language, time zone and
 * accepted terms go into the user's profile instead, through changeProfile. Handlers with a body
 * read it before they call own, so the settings they build on aren't from before that wait.
 */
import { Hono } from 'hono'
import type { Id } from '@/shell/records'
import { knownZone } from '@/ui/date-choice/zoneClock'
import type { User } from '@/user/data/User'
import { bodyOf, partOf, refuse, signedInAs, textOf, type Call, type CallEnv } from '../frame/call'
import { originOf } from '../frame/ownAddress'
import { isHere } from '../frame/rights'
import { LargeMap } from '../frame/store/large'
import { ownRecords, secretId, touch, type Tenant } from '../frame/tenant'

interface Switches {
  pushEnabled: boolean
  emailEnabled: boolean
}

/** What one user has set for the own account. */
interface UserSettings {
  /**
   * Keyed by the values of globalSwitches, not by the paths.
   */
  notification: Readonly<Record<string, boolean>>
  /** What differs from the switches for all groups or chats. */
  groups: Readonly<Record<Id, Partial<Switches>>>
  /**
   * Missing until the user first asks for a feed. The path is the secret part of the address, by
   * which findFeed knows the user.
   */
  feed?: { path: string; groupEnabled: boolean; companyEnabled: boolean }
  dailyReport: boolean
  /** Push addresses by device. */
  devices: Readonly<Record<string, { tokenId: string; type: string; beta: boolean }>>
}

/** The switches by the path that sets them. */
const globalSwitches = {
  push: 'pushEnabled',
  email: 'emailEnabled',
  'rapidgroup/push': 'rapidGroupPushEnabled',
  'rapidgroup/email': 'rapidGroupEmailEnabled',
  'channelarticle/push': 'channelArticlePushEnabled',
  'channelarticle/email': 'channelArticleEmailEnabled',
  'template/form/push': 'templateFormPushEnabled',
  'template/form/email': 'templateFormEmailEnabled',
}

/**
 * Push starts on and email off. The extra comparison is needed because "pushEnabled" begins with a
 * small letter and so doesn't end with "PushEnabled", as "rapidGroupPushEnabled" does.
 */
const firstSettings = (): UserSettings => ({
  notification: Object.fromEntries(
    Object.values(globalSwitches).map((name) => [name, name.endsWith('PushEnabled') || name === 'pushEnabled']),
  ),
  groups: {},
  dailyReport: false,
  devices: {},
})

const allSettings = ownRecords('userSettings', () => new LargeMap<UserSettings>())

/** Most people never change anything, and need no record of their own. */
export const settingsOf = (tenant: Tenant, userId: Id) => allSettings(tenant).get(userId) ?? firstSettings()

/**
 * Merges at the top level alone: whoever changes one device or one group has to pass the whole
 * devices or groups object, or the other entries are lost.
 */
export const changeSettings = (tenant: Tenant, userId: Id, change: Partial<UserSettings>) =>
  void allSettings(tenant).set(userId, { ...settingsOf(tenant, userId), ...change })

export const settings = new Hono<CallEnv>()

/** The caller with the own settings: nobody changes those of others. */
function own(call: Call) {
  const { tenant, me } = signedInAs(call, call.req.param('userId'))
  function change(next: Partial<UserSettings>) {
    changeSettings(tenant, me.id, next)
    return call.body(null, 204)
  }
  // What mine holds was read at this moment and doesn't follow a later change, so a handler that
  // needs the new value has to use what it wrote.
  return { tenant, me, mine: settingsOf(tenant, me.id), change }
}

async function enabledIn(call: Call) {
  const { enabled } = await bodyOf(call)
  return typeof enabled === 'boolean' ? enabled : refuse(400, 'enabled is missing')
}

/** Writes what users choose for themselves, but others see as well. */
function changeProfile(call: Call, change: Partial<User>) {
  const { me } = own(call)
  // Changes the tenant's user record in place. touch comes after it, so that it works on the
  // record with its new values.
  Object.assign(me, change)
  touch(me)
  return call.body(null, 204)
}

settings.put('/:userId/language', async (call) => {
  const language = textOf((await bodyOf(call)).language)
  return changeProfile(call, { language: /^[a-z]{2}$/.test(language) ? language : refuse(400, 'unknown language') })
})

settings.put('/:userId/language/translation', async (call) => {
  const language = textOf((await bodyOf(call)).language)
  // With no list of translations in the tenant this is undefined, and the language is refused like
  // one that isn't in the list.
  const isOffered = call.get('tenant').properties.languageTranslations?.includes(language)
  return changeProfile(call, { languageTranslation: isOffered ? language : refuse(400, 'no translation into this') })
})
settings.delete('/:userId/language/translation', (call) => changeProfile(call, { languageTranslation: undefined }))

settings.put('/:userId/timezone', async (call) => {
  const timezone = textOf((await bodyOf(call)).timezone)
  return changeProfile(call, { timezone: knownZone(timezone) ? timezone : refuse(400, 'unknown time zone') })
})

settings.put('/:userId/tos', async (call) => {
  const { version } = await bodyOf(call)
  // An empty or missing version still marks the terms as accepted, but leaves the tosVersion that
  // is there untouched.
  return changeProfile(call, { tosRequired: false, ...(textOf(version) && { tosVersion: textOf(version) }) })
})

/** An app that is installed anew is another device: the oldest ones are gone by then. */
const MOST_DEVICES = 50

settings.put('/:userId/devicetoken', async (call) => {
  const { deviceId, tokenId, type, beta } = await bodyOf(call)
  if (!textOf(deviceId) || !textOf(tokenId)) refuse(400, 'device and token are needed')
  const { tenant, me, mine, change } = own(call)
  // Who has left without a network is still named here: a device gets the news of one person.
  for (const [userId, { devices }] of allSettings(tenant))
    if (userId !== me.id && partOf(devices, textOf(deviceId)))
      changeSettings(tenant, userId, { devices: without(devices, textOf(deviceId)) })
  const device = { tokenId: textOf(tokenId), type: textOf(type), beta: beta === true }
  // The device is taken out first and added again at the end, so a renewed one counts as the
  // newest. slice(1 - 50) keeps the last 49 others, which makes 50 with this one.
  const others = Object.entries(without(mine.devices, textOf(deviceId))).slice(1 - MOST_DEVICES)
  return change({ devices: Object.fromEntries([...others, [textOf(deviceId), device]]) })
})

const without = (devices: UserSettings['devices'], deviceId: string) =>
  Object.fromEntries(Object.entries(devices).filter(([id]) => id !== deviceId))

settings.put('/:userId/devicetoken/invalid', async (call) => {
  const { deviceId } = await bodyOf(call)
  const { mine, change } = own(call)
  // An unknown device id changes nothing and is answered with 204 all the same, so a repeated call
  // does no harm.
  return change({ devices: without(mine.devices, textOf(deviceId)) })
})

/**
 * The path leaves the server only as part of the full url. The two switches are passed on as they
 * are.
 */
const feedFor = (call: Call, { path, ...feed }: NonNullable<UserSettings['feed']>) =>
  call.json({ url: originOf(call) + path, ...feed })

/** Whose calendar an address shows, while the address holds and its user may sign in. */
export function findFeed(tenants: Map<string, Tenant>, path: string) {
  for (const tenant of tenants.values())
    for (const [userId, { feed }] of allSettings(tenant)) {
      const user = tenant.users.get(userId)
      // isHere also covers an id whose user is gone. The feed of somebody who may no longer sign
      // in stays stored, but isn't found.
      if (feed?.path === path && isHere(user)) return { tenant, user, ...feed }
    }
  return undefined
}

settings.get('/:userId/feed/calendar', (call) => feedFor(call, own(call).mine.feed ?? refuse(409, 'no feed yet')))

settings.put('/:userId/feed/calendar', async (call) => {
  const { groupEnabled, companyEnabled, resetEnabled } = await bodyOf(call)
  const { mine, change } = own(call)
  // Changing the switches keeps the address, so calendars that subscribed go on working. A reset
  // makes a new one, and findFeed no longer matches the old.
  const path = (resetEnabled !== true && mine.feed?.path) || `/feed/${secretId()}.ics`
  const feed = { path, groupEnabled: groupEnabled === true, companyEnabled: companyEnabled === true }
  change({ feed })
  return feedFor(call, feed)
})

settings.get('/:userId/report/daily', (call) => call.json({ enabled: own(call).mine.dailyReport }))
settings.put('/:userId/report/daily', async (call) => {
  const dailyReport = await enabledIn(call)
  return own(call).change({ dailyReport })
})

/** The name of the switch for all groups, or all chats, that belongs to one for a single one. */
const nameForAll = (tenant: Tenant, groupId: Id, name: string) =>
  tenant.groups.get(groupId)?.rapid ? `rapidGroup${name.charAt(0).toUpperCase()}${name.slice(1)}` : name

/** What is set for single groups and chats, without what a switch for all of them overrules. */
const withoutOverruled = (tenant: Tenant, groups: UserSettings['groups'], forAll: string) =>
  Object.fromEntries(
    Object.entries(groups).map(([groupId, switches]) => [
      groupId,
      Object.fromEntries(Object.entries(switches).filter(([name]) => nameForAll(tenant, groupId, name) !== forAll)),
    ]),
  )

settings.get('/:userId/notification', (call) => call.json(own(call).mine.notification))
// Makes one route per switch. Setting "rapidgroup/push", for example, writes rapidGroupPushEnabled
// and takes pushEnabled out of the entries of rapid groups, while their emailEnabled and the
// entries of other groups stay.
for (const [path, name] of Object.entries(globalSwitches))
  settings.put(`/:userId/notification/${path}`, async (call) => {
    const enabled = await enabledIn(call)
    const { tenant, mine, change } = own(call)
    const notification = { ...mine.notification, [name]: enabled }
    // Both parts go into one change, so the new switch isn't stored beside single settings that it
    // overrules.
    return change({ notification, groups: withoutOverruled(tenant, mine.groups, name) })
  })

settings.get('/:userId/notification/group/:groupId', (call) => {
  const { tenant, mine } = own(call)
  const groupId = call.req.param('groupId')
  // The group's own value comes first, then the switch for its kind. It has to be ?? and not ||,
  // because a false that was set for one group must win over a true for all of them.
  const isOn = (name: keyof Switches) =>
    mine.groups[groupId]?.[name] ?? mine.notification[nameForAll(tenant, groupId, name)]
  return call.json({ pushEnabled: isOn('pushEnabled'), emailEnabled: isOn('emailEnabled') })
})
for (const path of ['push', 'email'] as const)
  settings.put(`/:userId/notification/group/:groupId/${path}`, async (call) => {
    const groupId = call.req.param('groupId')
    const enabled = await enabledIn(call)
    const { mine, change } = own(call)
    // Spreads the old entry before the new switch, so that setting push for a group keeps what was
    // set for its email.
    return change({ groups: { ...mine.groups, [groupId]: { ...mine.groups[groupId], [`${path}Enabled`]: enabled } } })
  })
