/*
 * Builds the route table of the app from small helpers: screenOf finds a component by the state's
 * name, state makes a record of it, and "of" adds to the record's meta the parts of which one must
 * be in use. The records are built when states() is called, and screenOf looks into the installed
 * folders at that moment, so the folders have to be there first. The name carries the rest: it
 * picks the screen, is the target of redirects, and decides through the patterns at the end who
 * may enter. Renaming a state can thus change its access.
 */
import type { RouteRecordRaw, RouteRecordSingleViewWithChildren } from 'vue-router'
import type { FormType } from '@/form/data/Form'
import { withTexts } from '@/shell/languages/texts'
import { installed, type LoadScreen } from '@/shell/Subject'
import { formParts, groupParts, type Part } from '@/tenant/inUse'

/** The folders bring their screens. */
function screenOf(name: string): LoadScreen {
  // Folders without screens are skipped. If two folders list the same name, the first in the
  // installed order wins.
  const screen = installed.find(({ screens }) => screens?.[name])?.screens?.[name]
  // Thrown while the table is being built, not on a visit: one missing screen makes states() fail
  // as a whole, even if it belongs to a part that the organisation doesn't use.
  if (!screen) throw new Error(`No folder brings the screen "${name}": it belongs into the "screens" of its index.ts`)
  // The router gets a function and calls it when a navigation needs the screen, so building the
  // table loads no screen yet.
  return () => withTexts(screen)
}

/** One state: its name is what the whole app navigates to. Values of the address reach the screen as props. */
const state = (name: string, path: string, props: object | true = true) =>
  ({ name, path, component: screenOf(name), props }) as RouteRecordRaw
/** What stands around the screens of several states. */
const frame = (name: string) => screenOf(name) as RouteRecordSingleViewWithChildren['component']

/** Screens of parts that an organisation or a build can do without: one of them is enough. */
const of = (parts: Part[], ...screens: RouteRecordRaw[]) =>
  screens.map((screen) => ({ ...screen, meta: { ...screen.meta, parts } }) as RouteRecordRaw)

/**
 * The screen gets the fixed type as its prop, in place of values from the address. Path and type
 * are passed separately because they can differ: the legal notice stands at /legal/legal-notice,
 * but its type is "legal_notice". A name has to start with "show_legal_" to be open to everybody.
 */
const legal = (name: string, path: string, type: string) => ({
  ...state(name, `/legal/${path}`, { type }),
  meta: { noSideMenu: true },
})

/** The screens that show news to everybody, inside the frame of the public area. */
const publicArea = (): RouteRecordRaw => ({
  path: '/public',
  component: frame('public'),
  meta: { parts: ['publicArea'] },
  children: [
    { name: 'public.main', path: '', redirect: { name: 'public.main.start' } },
    state('public.main.start', 'start'),
    ...of(
      ['channels'],
      state('public.main.overview', 'overview/:channelId?'),
      state('public.main.all-articles', 'all-articles', { atAGlance: true }),
    ),
    ...of(
      formParts,
      { ...state('public.main.form', 'form/:formTemplateId'), meta: { isPublicArea: true } },
      state('public.main.form-confirmation', 'form/:formTemplateId/confirmation'),
    ),
    ...of(['calendars'], state('public.main.calendar', 'calendar/:calendarId')),
    ...of(['maps'], state('public.main.map', 'map/:mapId')),
    state('public.main.info_and_help', 'info_and_help'),
    ...of(
      ['quiz'],
      state('public.main.quiz', 'quiz'),
      state('public.main.quiz_question', 'quiz_question'),
      state('public.main.quiz_result', 'quiz_result/:quizResult?'),
    ),
    state('public.main.externalcontent', 'externalcontent/:linkId'),
  ],
})

/**
 * Child paths have no leading slash, so "dashboard" becomes /app-admin/dashboard, and the bare
 * /app-admin redirects there. The names must keep the prefix "app-admin", by which isAdminState
 * knows them. Step 1 of an import can open without an id; steps 2 and 3 don't match without one.
 * For form templates the needed part depends on the address: "survey" gives ["surveys"]. So
 * "parts" can be a function as well as a list, and whoever reads it has to handle both. Matching
 * is case-sensitive there, since "Survey" would give a part that doesn't exist.
 */
const adminConsole = (): RouteRecordRaw => ({
  path: '/app-admin',
  component: frame('app-admin'),
  children: [
    { name: 'app-admin.main', path: '', redirect: { name: 'app-admin.main.dashboard' } },
    state('app-admin.main.dashboard', 'dashboard'),
    state('app-admin.main.statistics-user', 'statistics-user'),
    ...of(groupParts, state('app-admin.main.statistics-collaboration', 'statistics-collaboration')),
    ...of(['channels'], state('app-admin.main.statistics-communication', 'statistics-communication')),
    state('app-admin.main.user-groups', 'user-groups'),
    state('app-admin.main.user-import', 'user-import'),
    // The table of an import holds people's data: the address names only its id.
    state('app-admin.main.user-import-step-1', 'user-import/step-1/:importId?'),
    state('app-admin.main.user-import-step-2', 'user-import/step-2/:importId'),
    state('app-admin.main.user-import-step-3', 'user-import/step-3/:importId'),
    state('app-admin.main.user-administration', 'user-administration'),
    state('app-admin.main.user-export', 'user-export'),
    state('app-admin.main.configuration', 'configuration'),
    state('app-admin.main.configuration-design', 'configuration-design'),
    state('app-admin.main.configuration-legal', 'configuration-legal'),
    ...of(['channels'], state('app-admin.main.channels', 'channels')),
    ...of(['groups'], state('app-admin.main.managed-groups', 'managed-groups')),
    state('app-admin.main.user-profile-fields', 'user-profile-fields'),
    state('app-admin.main.active-directory', 'active-directory'),
    // Texts and records go by the type as it is written here.
    {
      ...state('app-admin.main.form-templates', 'form-templates/:type(form|campaign|survey)'),
      sensitive: true,
      meta: { parts: ({ type }) => [`${type as FormType}s`] },
    },
    state('app-admin.main.links', 'links'),
    ...of(['calendars'], state('app-admin.main.calendar', 'calendars')),
    ...of(['maps'], state('app-admin.main.map', 'maps')),
    ...of(['dispatch'], state('app-admin.main.document-dispatch', 'document-dispatch')),
  ],
})

/** One frame for the tabs of a group. The open group stands in the query ("groupId"), so that they share it. */
const group = (): RouteRecordRaw => ({
  path: 'group',
  component: frame('home.main.group'),
  redirect: { name: 'home.main.group.messages' },
  meta: { parts: groupParts },
  children: [
    state('home.main.group.messages', 'messages'),
    state('home.main.group.events', 'events'),
    state('home.main.group.gallery', 'gallery'),
    state('home.main.group.documents', 'documents'),
    state('home.main.group.members', 'members'),
  ],
})

/** The frame of everybody who is signed in. */
const home = (): RouteRecordRaw => ({
  path: '/',
  component: frame('home'),
  children: [
    state('home.main.dashboard', 'dashboard'),
    state('home.main.externalcontent', 'externalcontent/:linkId'),
    state('home.main.userdirectory', 'userdirectory'),
    ...of(['calendars'], state('home.main.calendar', 'calendar/:calendarId')),
    ...of(formParts, state('home.main.instance-list', 'instance/:formTemplateId/list')),
    ...of(['maps'], state('home.main.map', 'map/:mapId')),
    state('home.main.my-documents', 'my-documents'),
    ...of(groupParts, state('home.main.my-events', 'my-events')),
    ...of(
      ['dispatch'],
      state('home.main.dispatch-definition', 'dispatch-definition/:dispatchDefinitionId'),
      state(
        'home.main.deliver-dispatch-mapping',
        'dispatch-definition/:dispatchDefinitionId/dispatch-mapping/:dispatchMappingId',
      ),
    ),
    ...of(
      ['quiz'],
      state('home.main.quiz', 'quiz'),
      state('home.main.quiz_question', 'quiz_question'),
      state('home.main.quiz_result', 'quiz_result/:quizResult?'),
    ),
    ...of(
      ['channels'],
      state('home.main.content', 'content/:channelId'),
      state('home.main.my-articles', 'my-articles'),
    ),
    group(),
  ],
})

/** All addresses of the app. Needs the installed folders. */
export const states = (): RouteRecordRaw[] => [
  state('404', '/404'),
  state('start', '/start'),
  state('switch', '/switch'),
  legal('show_legal_privacy', 'privacy', 'privacy'),
  legal('show_legal_terms', 'terms', 'terms'),
  legal('show_legal_notice', 'legal-notice', 'legal_notice'),
  ...of(['channels'], state('content_clean', '/content-clean/:channelId')),
  publicArea(),
  adminConsole(),
  home(),
]

/**
 * Matched against the whole name, and "public" needs its dot: "public.main.start" passes,
 * "content_clean" and "404" don't.
 */
const openToEverybody = /^(start|switch|show_legal_.*|public\..*)$/
/**
 * The same list without the legal pages: for "show_legal_terms" isPublicState gives true and
 * isSignedOutState false. A state meant for both lists has to be added to both patterns.
 */
const signedOutOnly = /^(start|switch|public\..*)$/

/** Who may enter a state. */
export const isPublicState = (name: string) => openToEverybody.test(name)
/**
 * Judges the name alone. Whether the organisation uses the part that a state belongs to is a
 * separate question, answered by its meta.
 */
export const isSignedOutState = (name: string) => signedOutOnly.test(name)
/**
 * A plain prefix without a dot, so any name that begins with "app-admin" counts. Names under
 * "home.main" match none of these three tests.
 */
export const isAdminState = (name: string) => name.startsWith('app-admin')
