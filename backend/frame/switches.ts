import type { FormType } from '@/form/data/Form'
import { takesPasswords } from '@/tenant/takesPasswords'
import type { Tenant } from './tenant'

/** What each switch of an organisation closes while it is off, as "METHOD service/path": for everybody, administrators too. */
const closes = {
  calendarEnabled: /^\w+ content\/calendar\b/,
  mapEnabled: /^\w+ content\/mapview\b/,
  documentDispatchEnabled: /^\w+ (flow|document)\/dispatch\b/,
  languageTranslationEnabled: /\/translation(\/evaluate)?$/,
  dailyReportAppEnabled: /\/report\/daily$/,
  outboundAuthenticationLoginEnabled: /^POST authentication\/login\/outbound/,
  // Who registers chooses a password.
  appLoginEnabled:
    /^POST authentication\/login$|^\w+ user\/(newpassword|changepassword)|^(POST|PUT) registration(\/confirmation|\/?$)/,
}

/** The switch that closes a call now. */
export function closedBy({ properties }: Tenant, call: string) {
  const isOn = (name: string) =>
    name === 'appLoginEnabled' ? takesPasswords(properties) : properties[name as keyof typeof closes]
  return Object.entries(closes).find(([name, calls]) => calls.test(call) && !isOn(name))?.[0]
}

/* Groups and chats have the same calls, and so have forms, campaigns and surveys: their records decide. What is there when a
   switch goes off is kept, and is there again with it. */

/** Whether the organisation uses such a group or chat. Other records have no switch here. */
export const isGroupInUse = ({ properties }: Tenant, { rapid }: { rapid?: boolean }) =>
  rapid === undefined || Boolean(properties[rapid ? 'rapidGroupEnabled' : 'groupEnabled'])

export const isFormInUse = ({ properties }: Tenant, { type }: { type: FormType }) =>
  Boolean(properties[`${type}Enabled`])
