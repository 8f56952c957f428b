/*
 * Joins the subjects of the back end into one list, in which an entry holds the Hono apps that
 * answer its calls and the functions that fill or start an organisation. The list calls none of
 * these functions itself: its reader passes the tenant in. Taken in order, the demo users come
 * before the chats, groups and channels, and the sign-ins come last. Service names repeat:
 * `content` stands in five entries, `image` in three, `flow` and `user` in two. A reader therefore
 * has to join the apps of one name, because a plain merge by key would keep just the last.
 */
import type { Hono } from 'hono'
import { authenticationService } from './account/authenticationService'
import { addSignIns, setPasswords } from './account/demo/signIns'
import { passwordReset } from './account/passwordReset'
import { registrationService } from './account/registrationService'
import { calendarService, startCalendars } from './calendar/calendarService'
import { addCalendars } from './calendar/demo/calendars'
import { contentService, startChannels } from './channel/contentService'
import { addChannels, addHafenwerkChannel, addOwnChannel } from './channel/demo/channels'
import { startReading } from './channel/demo/life'
import { postPictures } from './channel/postPictures'
import { startChatting } from './chat/demo/life'
import { addChats, addHafenwerkChat } from './chat/demo/messages'
import { messageService } from './chat/messageService'
import { addDispatch } from './dispatch/demo/dispatch'
import { startDispatch } from './dispatch/dispatch'
import { dispatchService } from './dispatch/dispatchService'
import { addGroupFiles } from './document/demo/groupFiles'
import { documentService } from './document/documentService'
import { forgetUnsent, remindOfDocuments } from './document/documents'
import { dropForgotten } from './document/files'
import { imageService } from './document/imageService'
import { addEvents, addHafenwerkEvent } from './event/demo/events'
import { startReplying } from './event/demo/life'
import { eventPictures } from './event/eventPictures'
import { eventService, startEvents } from './event/eventService'
import { addForms } from './form/demo/forms'
import { formService, startForms } from './form/formService'
import type { CallEnv } from './frame/call'
import type { DemoOptions } from './frame/demoOptions'
import { everyMinute } from './frame/duties'
import type { Tenant } from './frame/tenant'
import { addLinks } from './link/demo/links'
import { linkService, startLinks } from './link/linkService'
import { addMaps } from './place/demo/maps'
import { mapService, startMaps } from './place/mapService'
import { addGroups, addHafenwerkGroup } from './group/demo/groups'
import { groupService } from './group/groupService'
import { startGroups } from './group/memberChanges'
import { badgeService } from './notification/badgeService'
import { addBadges } from './notification/demo/badges'
import { startReport } from './report/counting'
import { reportService } from './report/reportService'
import { searchService } from './search/searchService'
import { startDefaultPrivacy } from './tenant/defaultPrivacy'
import { tenantService } from './tenant/tenantService'
import { addFirstAdmin } from './user/demo/own'
import { addHafenwerkUsers, addUsers } from './user/demo/users'
import { startListing } from './user/listing'
import { startRegistrations } from './user/registrations'
import { startUserGroups } from './user/userGroups'
import { startImports } from './user/userImport'
import { forgetRows } from './user/forgetRows'
import { userService } from './user/userService'

/**
 * An entry must have `services` and can leave out the rest, as the one with searchService does, so
 * the other members need a check before use. The keys of `demo` are `tellimora`, `hafenwerk` and
 * `own`. The last is no tenant key: createOwn builds its organisation under the key `tellimora`,
 * like the demo. A lookup by tenantKey alone would therefore give the empty organisation the
 * demo's data.
 */
interface Subject {
  /** By the name in the address, `/service/{name}/v1/…`. Several subjects may answer calls of one service. */
  services: Record<string, Hono<CallEnv>>
  /** Gives the demo organisations their data, by the organisation's key, and "own" what one has that begins empty. */
  demo?: Record<string, (tenant: Tenant, options: DemoOptions) => void>
  /** Begins what goes on by itself in every organisation, a new one or one of an earlier run. */
  start?(tenant: Tenant): void
  /** The same for those who write and answer in the demo organisations. */
  startDemo?: Record<string, (tenant: Tenant) => void>
}

/** One entry for each folder, in their order: a subject imports from frame/ and from those before it. */
export const subjects: Subject[] = [
  { services: { badge: badgeService }, demo: { tellimora: addBadges } },
  {
    services: { document: documentService, image: imageService },
    demo: { tellimora: addGroupFiles },
    // The first two functions are called once, right here, with the tenant. dropForgotten is
    // handed to everyMinute inside a closure instead, which binds it to this tenant: written as a
    // direct call, it would run once at the start and pass on its result in place of a duty.
    start(tenant) {
      remindOfDocuments(tenant)
      forgetUnsent(tenant)
      everyMinute(tenant, () => dropForgotten(tenant))
    },
  },
  {
    services: { user: userService },
    demo: { tellimora: addUsers, hafenwerk: addHafenwerkUsers, own: addFirstAdmin },
    // The five calls run one after the other for the same tenant. An exception in one of them
    // would keep those below it from starting, so a step that can fail early matters to all that
    // follow it.
    start(tenant) {
      startUserGroups(tenant)
      startListing(tenant)
      startRegistrations(tenant)
      startImports(tenant)
      forgetRows(tenant)
    },
  },
  { services: { tenant: tenantService }, start: startDefaultPrivacy },
  {
    services: { message: messageService },
    demo: { tellimora: addChats, hafenwerk: addHafenwerkChat },
    startDemo: { tellimora: startChatting },
  },
  {
    services: { group: groupService },
    demo: { tellimora: addGroups, hafenwerk: addHafenwerkGroup },
    start: startGroups,
  },
  { services: { content: linkService }, demo: { tellimora: addLinks }, start: startLinks },
  { services: { content: mapService }, demo: { tellimora: addMaps }, start: startMaps },
  { services: { content: calendarService }, demo: { tellimora: addCalendars }, start: startCalendars },
  { services: { flow: dispatchService }, demo: { tellimora: addDispatch }, start: startDispatch },
  { services: { flow: formService }, demo: { tellimora: addForms }, start: startForms },
  {
    services: { content: contentService, image: postPictures },
    demo: { tellimora: addChannels, hafenwerk: addHafenwerkChannel, own: addOwnChannel },
    start: startChannels,
    startDemo: { tellimora: startReading },
  },
  {
    services: { event: eventService, image: eventPictures },
    demo: { tellimora: addEvents, hafenwerk: addHafenwerkEvent },
    start: startEvents,
    startDemo: { tellimora: startReplying },
  },
  { services: { content: searchService } },
  { services: { report: reportService }, start: startReport },
  {
    services: { authentication: authenticationService, registration: registrationService, user: passwordReset },
    demo: { tellimora: addSignIns, hafenwerk: setPasswords, own: setPasswords },
  },
]
