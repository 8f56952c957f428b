import { Hono } from 'hono'
import type { CallEnv } from '../frame/call'
import { addWins, isIn, isNamed } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { addPickers } from '../user/findable'
import { keepReceivers } from './flow'
import { formCalls } from './formCalls'
import { templateCalls } from './templateCalls'
import { allTemplates, listTemplates, picksReceivers, storeTemplate } from './templates'

/** Templates, and the forms, campaigns and surveys that are made from them. */
export const formService = new Hono<CallEnv>().route('/template', templateCalls).route('/form', formCalls)

export function startForms(tenant: Tenant) {
  for (const template of allTemplates(tenant)) storeTemplate(tenant, template)
  listTemplates(tenant)
  keepReceivers(tenant)
  addPickers(tenant, (me) => picksReceivers(tenant, me))
  addWins(tenant, (me, other) =>
    allTemplates(tenant).some(({ recipients }) =>
      Object.values(recipients ?? {})
        .flat()
        .some(({ restriction }) => isNamed(tenant, restriction, other) && !isIn(tenant, restriction, me)),
    ),
  )
}
