import type { RouteLocation, RouteParams } from 'vue-router'
import { BASE_CONFIG } from '@/shell/config'
import { TenantConfigurationService } from './TenantConfigurationService'

/** The parts of the app that an organisation can do without, with the switch of each. */
const organisationSwitches = {
  groups: 'groupEnabled',
  rapidGroups: 'rapidGroupEnabled',
  forms: 'formEnabled',
  campaigns: 'campaignEnabled',
  surveys: 'surveyEnabled',
  calendars: 'calendarEnabled',
  maps: 'mapEnabled',
  dispatch: 'documentDispatchEnabled',
} as const
/** Those that a whole build can be without. */
const buildSwitches = {
  channels: () => BASE_CONFIG.features.contentModule,
  publicArea: () => Boolean(BASE_CONFIG.switches.enablePublicArea),
  quiz: () => Boolean(BASE_CONFIG.switches.quiz && !tenant().quizDisabled),
  /** Tours by an outside service; `userGuidanceEnabled` says whether the organisation wants them. */
  guidance: () => Boolean(BASE_CONFIG.settings.userGuidanceAccountId && BASE_CONFIG.settings.userGuidanceScriptUrl),
}
type BuildPart = keyof typeof buildSwitches
export type Part = keyof typeof organisationSwitches | BuildPart

export const groupParts: Part[] = ['groups', 'rapidGroups']
export const formParts: Part[] = ['forms', 'campaigns', 'surveys']

const tenant = () => TenantConfigurationService.getTenantProperties()
const isOfBuild = (part: Part): part is BuildPart => part in buildSwitches
const isOn = (part: Part) => (isOfBuild(part) ? buildSwitches[part]() : Boolean(tenant()[organisationSwitches[part]]))

/**
 * Whether the app has a part, or any of several: menus, lists, buttons and searches go by it, live. The server can send
 * records of what is off all the same.
 */
export const isInUse = (...parts: Part[]) => parts.some(isOn)

/** Whether it is sure that there is none of them: before the organisation's record has come, nothing of a user may go. */
export const isSwitchedOff = (...parts: Part[]) =>
  !isInUse(...parts) && (Boolean(tenant().tenantKey) || parts.every(isOfBuild))

declare module 'vue-router' {
  interface RouteMeta {
    /** What the screen belongs to: it is open while one of them is in use. */
    parts?: Part[] | ((params: RouteParams) => Part[])
  }
}

/** Whether a screen belongs to what is switched off: nobody enters it, and no menu leads there. */
export const isOffScreen = ({ matched, params }: Pick<RouteLocation, 'matched' | 'params'>) =>
  matched.some(
    ({ meta: { parts } }) => parts && isSwitchedOff(...(typeof parts === 'function' ? parts(params) : parts)),
  )
