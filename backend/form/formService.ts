import { Hono } from 'hono'
import type { CallEnv } from '../frame/call'
import type { Tenant } from '../frame/tenant'
import { keepReceivers } from './flow'
import { formCalls } from './formCalls'
import { templateCalls } from './templateCalls'
import { allTemplates, listTemplates, storeTemplate } from './templates'

/** Templates, and the forms, campaigns and surveys that are made from them. */
export const formService = new Hono<CallEnv>().route('/template', templateCalls).route('/form', formCalls)

export function startForms(tenant: Tenant) {
  for (const template of allTemplates(tenant)) storeTemplate(tenant, template)
  listTemplates(tenant)
  keepReceivers(tenant)
}
