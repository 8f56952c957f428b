/*
 * Joins the calls for templates and forms behind one guard, and hooks a tenant's forms into
 * places, pickers, rights and the minute's duties. The guard has to be registered before the
 * routes, since Hono runs handlers in that order.
 */
import { Hono } from 'hono'
import { addPlaces } from '../document/documents'
import { refuse, type CallEnv } from '../frame/call'
import { everyMinute } from '../frame/duties'
import { addWins, isIn, isNamed } from '../frame/rights'
import { isFormInUse } from '../frame/switches'
import type { Tenant } from '../frame/tenant'
import { addPickers } from '../user/findable'
import { placeOf } from './files'
import { forgetUnsentForms } from './forgetting'
import { formCalls } from './formCalls'
import { dropForgottenForms, formsOf } from './forms'
import { keepReceivers } from './receivers'
import { templateCalls } from './templateCalls'
import { allTemplates, listTemplates, picksReceivers } from './templates'

/** Templates, and the forms, campaigns and surveys that are made from them. */
export const formService = new Hono<CallEnv>()

/** What an address names is not there while the organisation doesn't use its kind. */
formService.use(async (call, next) => {
  const tenant = call.get('tenant')
  const { templates, forms, sendings } = formsOf(tenant)
  // The guard runs before a route has named its parameters, so it tries each part of the path as
  // an id. In /form/f1/read, "form" and "read" find nothing and only f1 is judged.
  const named = call.req.path.split('/').map((id) => templates.get(id) ?? forms.get(id) ?? sendings.get(id)?.original)
  if (named.some((record) => record && !isFormInUse(tenant, record))) refuse(404, 'not in use')
  await next()
})
formService.route('/template', templateCalls).route('/form', formCalls)

export function startForms(tenant: Tenant) {
  addPlaces(tenant, 'template', (id) => placeOf(tenant, id))
  listTemplates(tenant)
  keepReceivers(tenant)
  forgetUnsentForms(tenant)
  everyMinute(tenant, () => dropForgottenForms(tenant))
  addPickers(tenant, (me) => picksReceivers(tenant, me))
  addWins(tenant, (me, other) =>
    allTemplates(tenant).some(({ recipients }) =>
      Object.values(recipients ?? {})
        .flat()
        .some(({ restriction }) => isNamed(tenant, restriction, other) && !isIn(tenant, restriction, me)),
    ),
  )
}
