/*
 * Unfolds compact rows of text into a flat list with one entry for each call: the values it needs,
 * the switch that closes it, and the answer expected for four kinds of caller. A part first takes
 * values and switch, then its rows as a tagged template, and the spreads join the parts into one
 * table. Whoever makes the calls lays a part's values over the common ones, three of which are
 * filled in only at run time. The order of rows is part of the data, because the calls change
 * records that later rows use.
 */
import { each } from './describedCalls'
import type { TenantProperties } from '@/tenant/TenantProperties'
import { people } from './frame/people'

/**
 * Shared by the event parts as a proposed date, as the final date and as the selected one. It lies
 * far ahead, as the future list of events needs, and within the span from 2020 to 2040 that the
 * test sends as start and end. The calendar part writes the same day as text, 2035-04-07, so a
 * change here should be made there too.
 */
const day = { year: 2035, month: 4, day: 7 }
/**
 * Stands for names and titles in whatever the calls send, in English only. It holds none of the
 * planted quince words, so nothing that a call writes can be mistaken for one. For the same reason
 * the parts for calendars, maps and links list their records before the PUT that sends this as the
 * new name: once a planted name is overwritten, the test can no longer find it. The part for the
 * organisation replaces the title by a plain string.
 */
const text = { en: 'A' }

/** What stands in the addresses of the calls and in what they send, unless a part of the table has its own. */
export const common = {
  appKey: 'tellimora',
  tenantKey: 'tellimora',
  other: 'u10',
  groupId: 'g1',
  messageId: '', // these three are known when the test begins
  commentId: '',
  galleryId: '',
  channelId: 'c1',
  articleId: 'c1a23',
  templateId: 't4',
  formId: 'f41',
  itemId: 't4text',
  cmId: 4,
  size: 'avatar',
  name: 'A',
  names: text,
  title: text,
  text: 'A',
  language: 'de',
  isoCode639_1: 'en',
  enabled: true,
  favorite: true,
  markedAsTrash: true,
  readerRestriction: people('u4', 'u9', 'u10'),
  ownerRestriction: people('u1', 'u3'),
}

/**
 * Counts for as long as the module is loaded: neither a new caller nor a restart of the test
 * server sets it back. An address is therefore not used twice in a run, even though several tests
 * go through the same rows.
 */
let strangers = 0
/** Another one each time: too many tries with the same address would be answered in another way. */
const stranger = {
  password: 'A',
  // A getter and not a plain field, so that the address is made when a call is made and not when
  // the table is built. This works because part hands the object on as it is; spreading it there
  // would read the getter once and freeze one address for all calls. The test spreads it once for
  // each call, and that copy holds an ordinary string, so turning the copy into JSON does not
  // count again.
  get username() {
    // Counts up before use, so the first read gives nobody1 and the next nobody2. Since login and
    // newpassword share this part, one caller uses up two numbers. Nobody is registered under such
    // a name, which fits the 401 and 404 that the rows expect from all callers.
    return `nobody${++strangers}@demo.example`
  },
}

/** A part of the table, with the records and values that its calls name, and the switch that closes them while it is off. */
const part =
  (values: object = {}, closedBy?: keyof TenantProperties) =>
  ([lines = '']: TemplateStringsArray) =>
    lines
      .trim()
      .split('\n')
      .flatMap((line) => {
        // The first four columns are the answers, and the rest is put together again with single
        // spaces, as the test's pattern for a call needs. From "401 404 400 ok   PUT
        // group/:groupId/trash" come visitor 401, removed 404, member 400, owner ok and the call
        // "PUT group/:groupId/trash". Runs of spaces count as one, so columns may be padded
        // freely. The answers stay strings, because the test compares them with strings. A blank
        // line between rows would become an entry with an empty call, and only text before a first
        // interpolation is read, so rows can hold neither.
        const [visitor, removed, member, owner, ...call] = line.trim().split(/ +/)
        // One row can stand for several calls with the same answers:
        // document/group/:id/gallery/:galleryId{,/event}{,/stream} has two choices twice and gives
        // four. The order of the alternatives matters where calls delete: {/entry/:entryId,} puts
        // the entry first, since the shorter call removes the whole record that holds it. All
        // calls of a part share one values object, which is not copied, so changing it for one
        // would change it for all. Without a switch closedBy stays undefined, and the tests about
        // switches pass over the call.
        return each(call.join(' ')).map((one) => ({
          call: one,
          values,
          closedBy,
          expected: { visitor, removed, member, owner },
        }))
      })

/**
 * Every call, and what it answers to a visitor, to Nina who was taken out of everything, to Tom who is a member, and to Mara
 * who owns and administers all of it. They make the calls in this order. Most records are Nina's own; `:userId` is the
 * caller, `:other` somebody else. Lists that no switch closes leave out what is off.
 */
export const table = [
  // What is new
  ...part({ type: 'MESSAGE_NEW', eventId: 'e1', galleryId: 'gd3', mappingId: 'dm1', entryId: 'de1' })`
    401 ok  ok  ok   GET badge/user/:userId{,/history}
    401 ok  ok  ok   PUT badge/user/{reset,:userId/history/lastdisplay}
    401 ok  ok  ok   DELETE badge/user/:userId/group/:groupId/{type/:type,event/:eventId,document/:galleryId}
    401 ok  ok  ok   DELETE badge/user/:userId/channel/:channelId/article/:articleId/all
    401 ok  ok  ok   DELETE badge/user/:userId/template/:templateId/form/:formId
    401 ok  ok  ok   DELETE badge/user/:userId/dispatch/mapping{,/:mappingId/entry/:entryId}`,
  ...part({ type: 'ARTICLE_PUBLISHED' })`
    401 ok  ok  ok   DELETE badge/user/:userId/channel/:channelId/type/:type`,
  ...part({ type: 'TEMPLATE_FORM_CONFIRM' })`
    401 ok  ok  ok   DELETE badge/user/:userId/template/:templateId/type/:type`,

  // Chats, and what lies in them
  ...part()`
    401 ok  ok  ok   GET {group,message/group/latest,document/user/:userId}`,
  ...part({}, 'languageTranslationEnabled')`
    401 404 ok  ok   PUT message/group/:groupId/message/:messageId/translation`,
  ...part({ id: 'g1', galleryId: 'gd3', page: 'new', content: 'A', meta: {} }, 'groupEnabled')`
    401 404 ok  ok   GET {group/:groupId,image/group/:groupId/:size,message/group/:groupId/:page}
    401 404 ok  ok   POST message/group/:groupId{,/user/:userId/cm/:cmId/document}
    401 404 400 ok   DELETE message/group/:groupId/user/:userId/message/:messageId
    401 404 ok  ok   GET document/group/{:groupId/gallery/metadata,:id/gallery/:galleryId/event/metadata}
    401 404 ok  ok   GET document/group/:id/gallery/:galleryId{,/event}{,/stream}
    404 404 404 404  GET document/group/:id/gallery/:galleryId{,/event}{,/stream}/public
    401 404 ok  ok   POST document/group/:groupId/message/gallery/user/:userId/multipart
    401 404 400 ok   POST document/group/:groupId/event/user/:userId/multipart
    401 404 400 ok   PUT document/group/:groupId/gallery/:galleryId{,/active,/read,/user/:userId}`,
  ...part({ galleryId: 'gp10', size: 'small' }, 'groupEnabled')`
    401 404 ok  ok   GET image/group/:groupId/gallery/{metadata,:galleryId/:size}
    401 404 ok  ok   POST image/group/:groupId/gallery/user/:userId/multipart`,

  // Events: a poll, then one with a date
  ...part()`
    401 ok  ok  ok   GET event/user/:userId`,
  ...part(
    {
      eventId: 'e1',
      list: 'future',
      possibleEventDates: [{ id: 'e1d1', date: day }, { date: day }],
      possibleEventDateId: 'e1d1',
      date: { date: day },
    },
    'groupEnabled',
  )`
    401 404 ok  ok   GET event/{group/:groupId/:list,:eventId/group/:groupId}
    401 404 ok  ok   PUT event/:eventId/group/:groupId/voting
    401 404 400 ok   PUT event/:eventId/group/:groupId{,/finalization}
    401 404 400 ok   POST event/group/:groupId{,/final}`,
  ...part({ eventId: 'e11', selectedDate: { date: day }, participationState: 'JOIN' }, 'groupEnabled')`
    401 404 ok  ok   GET {event/:eventId/group/:groupId/ical,image/group/:groupId/event/:eventId/preview}
    401 404 ok  ok   PUT event/:eventId/group/:groupId/userparticipation
    401 404 400 ok   POST image/group/:groupId/event/:eventId
    401 404 400 ok   PUT event/:eventId/group/:groupId/{usercheckin,finalization/selection,publication}
    401 404 400 ok   PUT event/:eventId/group/:groupId/{cancellation,trash}`,

  // Groups; Nina has an old invitation
  ...part({ code: 'NINA55' }, 'groupEnabled')`
    401 ok  ok  ok   POST group
    401 404 404 404  PUT group/invitation/confirm/code
    401 404 ok  ok   PUT group/:groupId/member/favorite
    401 404 400 ok   PUT group/:groupId{,/member/restriction}
    401 404 400 ok   POST image/group/:groupId
    401 404 400 ok   DELETE group/:groupId/member/:other`,
  ...part({ other: 'u9', userId: 'u9' }, 'groupEnabled')`
    401 404 400 ok   PUT group/:groupId/invitation/reminder
    401 404 400 ok   GET group/:groupId/member/:other/invitation/code`,
  ...part()`
    401 400 400 ok   GET group/admin{,/other}`,
  ...part({ groupId: 'g11' }, 'groupEnabled')`
    401 404 400 ok   PUT group/:groupId/trash`,
  ...part({ groupId: 'g4' }, 'groupEnabled')`
    401 400 400 ok   PUT group/admin/:groupId{,/trash}`,
  ...part({ rapid: true, ownerRestriction: people('u9') }, 'rapidGroupEnabled')`
    401 ok  ok  ok   POST group`,
  ...part({ groupId: 'r3' }, 'rapidGroupEnabled')`
    401 404 ok  ok   PUT group/:groupId/hide`,
  ...part({ groupId: 'r4' }, 'rapidGroupEnabled')`
    401 404 ok  400  PUT group/:groupId/change`, // it is a group by then

  // Channels: files of a post for members and of one for everybody, then posts
  ...part({ id: 'c1', galleryId: 'cd5', galleryIds: ['cd5'] })`
    401 404 ok  ok   GET document/channel/:id/article{,/comment}/gallery/:galleryId{,/stream}
    404 404 404 404  GET document/channel/:id/article{,/comment}/gallery/:galleryId{,/stream}/public
    401 404 ok  ok   GET document/channel/:id/article/gallery/:galleryId/metadata
    404 404 404 404  GET document/channel/:id/article/gallery/:galleryId/metadata/public
    401 ok  ok  ok   PUT document/channel/:channelId/article/gallery/priority/metadata
    ok  ok  ok  ok   PUT document/channel/:channelId/article/gallery/priority/metadata/public
    401 400 ok  ok   POST document/channel/:channelId/article{,/comment}/user/:userId/multipart`,
  ...part({ id: 'c1', galleryId: 'cd1', articleId: 'c1a20' })`
    ok  ok  ok  ok   GET document/channel/:id/article/gallery/:galleryId/public
    ok  ok  ok  ok   GET image/channel/:channelId/article/:articleId/public`,
  ...part({ channelIds: ['c1', 'c3'], articleIds: ['c1a23', 'c1a28'], fetchSize: 99 })`
    401 ok  ok  ok   GET content/channel/{user,latest}
    401 400 400 ok   GET content/channel/admin
    ok  ok  ok  ok   GET content/channel/article/public
    401 ok  ok  ok   PUT content/channel/article/{search,info/search}
    401 ok  ok  ok   GET content/channel/:channelId/article/published
    401 404 ok  ok   GET content/channel/:channelId/article/{draft,:articleId,:articleId/comment}
    401 404 ok  ok   GET image/channel/:channelId/article/:articleId/preview
    404 404 404 404  GET image/channel/:channelId/article/:articleId/public`,
  ...part({ score: 3 }, 'languageTranslationEnabled')`
    401 404 ok  ok   PUT content/channel/:channelId/article/:articleId/translation{,/evaluate}
    401 404 ok  ok   PUT content/channel/:channelId/article/:articleId/comment/:commentId/translation`,
  ...part({ reactionType: 'LIKE', mark: 'pin', languages: {}, channelArticleOrders: [], channelOrders: [] })`
    401 ok  ok  ok   PUT content/channel/:channelId/favorite
    401 404 ok  ok   PUT content/channel/:channelId/article/:articleId/{read,notice}
    401 404 ok  ok   PUT content/channel/:channelId/article/:articleId/reaction
    401 404 ok  ok   POST content/channel/:channelId/article/:articleId/comment
    401 404 ok  ok   PUT content/channel/:channelId/article/:articleId/comment/:commentId/reaction
    401 404 400 ok   PUT content/channel/:channelId/article/:articleId/comment/:commentId
    401 404 400 ok   DELETE content/channel/:channelId/article/:articleId/comment/:commentId/user/:userId
    401 404 400 ok   POST {content/channel/:channelId/article,image/channel/:channelId/article/:articleId/multipart}
    401 404 400 ok   PUT content/channel/:channelId/article/{order,:articleId}
    401 404 400 ok   PUT content/channel/:channelId/article/:articleId/{publish,public,:mark}
    401 404 400 ok   DELETE content/channel/:channelId/article/:articleId
    401 400 400 ok   POST content/channel
    401 400 400 ok   PUT content/channel/order
    401 404 400 ok   PUT content/channel/:channelId{,/owner}
    401 404 400 ok   DELETE content/channel/:channelId`,

  // Forms; this one is Nina's, and its file Mara's
  ...part()`
    401 ok  ok  ok   GET flow/{template,form/assignment}
    ok  ok  ok  ok   GET flow/template/public
    401 400 400 ok   GET flow/template/admin`,
  ...part({ id: 't4', actionType: 'ACCEPT' }, 'formEnabled')`
    401 404 ok  ok   PUT flow/template/:templateId/favorite
    401 ok  ok  ok   GET flow/form/template/:templateId{,/export,/user/:userId/state/init,/multiple}
    401 400 ok  ok   POST flow/form
    400 400 400 400  POST flow/form/public
    401 ok  400 ok   GET flow/form/:formId
    401 ok  ok  ok   PUT flow/form/:formId/read
    401 409 400 ok   PUT flow/form/{:formId,action}
    404 404 404 404  PUT flow/form/{:formId,action}/public
    401 400 400 ok   DELETE flow/form/:formId
    401 404 404 ok   GET document/template/:id{,/form/:formId,/form/:formId/item/:itemId}/gallery/:galleryId{,/stream}
    404 404 404 404  GET document/template/:id{,/form/:formId,/form/:formId/item/:itemId}/gallery/:galleryId{,/stream}/public
    401 404 404 ok   GET document/template/:id/form/:formId/item/:itemId/gallery/:galleryId/metadata
    401 400 ok  ok   POST document/template/:templateId/{user/:other,form/:formId,form/:formId/item/:itemId}/multipart
    400 400 400 400  POST document/template/:templateId/{user/:other,form/:formId,form/:formId/item/:itemId}/multipart/public`,
  ...part({ templateId: 't3' }, 'formEnabled')`
    ok  ok  ok  ok   POST {flow/form,document/template/:templateId/form/:formId/multipart}/public`, // a public one
  ...part({ templateId: 't7', refId: 's7' }, 'surveyEnabled')`
    401 ok  ok  ok   GET flow/form/template/:templateId/multiple/:refId
    401 400 400 ok   GET flow/form/template/:templateId/multiple/:refId/export`,
  ...part({ templateOrders: [] })`
    401 400 400 ok   PUT flow/template/order`,
  ...part({ type: 'form', flowType: 'LEVEL_ONE' }, 'formEnabled')`
    401 400 400 ok   POST flow/template
    401 400 400 ok   PUT flow/template/:templateId
    401 400 400 ok   DELETE flow/template/:templateId`,

  // Personal documents of somebody else, which Mara sends
  ...part(
    {
      galleryId: 'pd3',
      definitionId: 'dd1',
      dispatchDefinitionId: 'dd1',
      batchId: 'dm2',
      dispatchMappingId: 'dm2',
      entryId: 'de4',
      dispatchDefinitionOrders: [],
    },
    'documentDispatchEnabled',
  )`
    401 404 404 ok   GET document/dispatch/document/:galleryId{,/stream}
    404 404 404 404  GET document/dispatch/document/:galleryId{,/stream}/public
    401 ok  ok  ok   GET flow/dispatch/definition
    401 404 404 ok   GET flow/dispatch/{definition/:definitionId/mapping,mapping/:batchId}
    401 404 404 ok   PUT flow/dispatch/{definition/:definitionId/favorite,mapping/:batchId,mapping/delivery}
    401 404 404 ok   POST flow/dispatch/mapping{,/:batchId/document}
    401 404 404 ok   DELETE flow/dispatch/mapping/:batchId{/entry/:entryId,}
    401 400 400 ok   GET flow/dispatch/definition/admin
    401 400 400 ok   POST flow/dispatch/definition
    401 400 400 ok   PUT flow/dispatch/definition/{order,:definitionId}
    401 400 400 ok   DELETE flow/dispatch/definition/:definitionId`,

  // Calendars, maps and links
  ...part(
    {
      id: 'k1',
      entryId: 'k1e1',
      typeId: 'k1t1',
      types: [{ typeId: 'k1t1', color: '#112233', names: text }],
      start: '2035-04-07',
      end: '2035-04-08',
    },
    'calendarEnabled',
  )`
    401 ok  ok  ok   GET content/calendar
    ok  ok  ok  ok   GET content/calendar/public{,/ical/appkey/:appKey/tenantkey/:tenantKey/all.ics}
    401 404 ok  ok   PUT content/calendar/:id/favorite
    401 404 400 ok   POST content/calendar/:id/entry
    401 404 400 ok   PUT content/calendar/:id{/entry/:entryId,}
    401 404 400 ok   DELETE content/calendar/:id{/entry/:entryId,}
    401 400 400 ok   GET content/calendar/admin
    401 400 400 ok   POST content/calendar`,
  ...part(
    {
      id: 'm1',
      entryId: 'm1e1',
      typeId: 'm1t1',
      infos: { en: { title: 'A', address: 'A', latitude: 1, longitude: 1 } },
    },
    'mapEnabled',
  )`
    401 ok  ok  ok   GET content/mapview
    ok  ok  ok  ok   GET content/mapview/public
    401 404 ok  ok   PUT content/mapview/:id/favorite
    401 404 400 ok   POST content/mapview/:id/entry
    401 404 400 ok   PUT content/mapview/:id{/entry/:entryId,}
    401 404 400 ok   DELETE content/mapview/:id{/entry/:entryId,}
    401 400 400 ok   GET content/mapview/admin
    401 400 400 ok   POST content/mapview`,
  ...part({ id: 'l1', urls: { en: 'https://a.example' }, linkOrders: [] })`
    401 ok  ok  ok   GET content/link
    ok  ok  ok  ok   GET content/link/public
    401 404 ok  ok   PUT content/link/:id/favorite
    401 404 400 ok   PUT content/link/:id
    401 404 400 ok   DELETE content/link/:id
    401 400 400 ok   GET content/link/admin
    401 400 400 ok   POST content/link
    401 400 400 ok   PUT content/link/order`,

  // People
  ...part({ id: 'ug3', userIds: ['u7', 'u10'], userGroupIds: ['ug3'], customFieldId: 1, value: 'A' })`
    401 ok  ok  ok   GET content/search{,/document,/document/important/unread}
    401 ok  ok  ok   GET user{,/:other,/search,/search/advanced,/usergroup}
    401 ok  ok  ok   GET image/user/:other/:size
    401 ok  ok  ok   PUT user/{search,customfield/validate}
    401 400 400 ok   PUT user/search/visibility
    401 400 400 ok   GET user/{lookup,search/import,usergroup/admin}
    401 400 400 ok   POST {user/usergroup,image/user/:other}
    401 400 400 ok   PUT user/{usergroup/:id,:other/profile,:other/lock,:other/admin,:other/role/superior}
    401 400 400 ok   DELETE user/{usergroup/:id,:other/profile}`,
  ...part({ other: 'u8', userId: 'u22', lastname: 'A' })`
    401 400 400 ok   POST registration/appinvitation
    401 400 400 ok   PUT registration/appinvitation/reminder
    401 400 400 ok   GET registration/confirmation/code/user/:other`, // an administrator's
  ...part({ id: 'i1', action: 'RUN' })`
    401 400 400 ok   GET user/import{,/:id}
    401 400 400 ok   POST user/import
    401 400 400 ok   PUT user/import/:id{,/process}
    401 400 400 ok   DELETE user/import/:id`,

  // The own settings
  ...part({ timezone: 'Europe/Berlin', deviceId: 'A', tokenId: 'A' })`
    401 ok  ok  ok   PUT user/:userId/{language,timezone,tos,feed/calendar}
    401 ok  ok  ok   PUT user/:userId/devicetoken{,/invalid}
    401 ok  ok  ok   PUT user/:userId/notification{,/rapidgroup,/channelarticle,/template/form,/group/:groupId}/{push,email}
    401 ok  ok  ok   GET user/:userId/{feed/calendar,notification,notification/group/:groupId}`,
  ...part({}, 'languageTranslationEnabled')`
    401 ok  ok  ok   PUT user/:userId/language/translation
    401 ok  ok  ok   DELETE user/:userId/language/translation`,
  ...part({}, 'dailyReportAppEnabled')`
    401 ok  ok  ok   PUT user/:userId/report/daily
    401 ok  ok  ok   GET user/:userId/report/daily`,

  // The way out
  ...part()`
    ok  ok  ok  ok   POST authentication/logout`,

  // Ways in, which need a password or code
  ...part(stranger, 'appLoginEnabled')`
    401 401 401 401  POST authentication/login
    404 404 404 404  POST user/newpassword`,
  ...part({}, 'outboundAuthenticationLoginEnabled')`
    400 400 400 400  POST authentication/login/outbound/authentication`,
  ...part({ username: 'tom@demo.example' }, 'registrationWithEmailAllowed')`
    409 409 409 409  POST registration`,
  ...part({ mobilePhoneNumber: '+491713920099' }, 'smsSelfRegistrationEnabled')`
    ok  ok  ok  ok   POST registration`,
  ...part({ id: 'A', code: 'A', username: 'tom@demo.example' }, 'appLoginEnabled')`
    409 409 409 409  POST registration
    404 404 404 404  POST registration/confirmation/{code,:id/image,:id/password}
    404 404 404 404  PUT registration/confirmation/:id
    409 409 409 409  PUT user/changepassword/check
    409 409 409 409  POST user/changepassword/confirmation`,

  // The organisation
  ...part({
    id: 9,
    pictureId: 'contact',
    type: 'text',
    title: 'A',
    primaryColor: '#112233',
    secondaryColor: '#112233',
    tenantId: 'A',
    clientId: 'A',
    notices: {},
    terms: {},
    extraPrivacies: {},
    profileFieldOrders: [],
  })`
    ok  ok  ok  ok   GET {tenant/config/app/search,image/app/picture/:pictureId}
    ok  ok  ok  ok   GET tenant/config/legal/{notice,term,privacy}/public
    401 400 400 ok   GET report/statistic
    401 400 400 ok   POST {tenant/config/field,image/app/icon,image/app/field/attribute/image}
    401 400 400 ok   PUT tenant/config/{legal/notice,legal/term,legal/privacy,outbound/authentication,app}
    401 400 400 ok   PUT tenant/config/field/{order,:id}
    401 400 400 ok   DELETE {tenant/config/field/:id,image/app/icon}`,
]
