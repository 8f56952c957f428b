import { Hono } from 'hono'
import type { CallEnv } from '../frame/call'
import { formCalls } from './formCalls'
import { templateCalls } from './templateCalls'

/** Templates, and the forms, campaigns and surveys that are made from them. */
export const formService = new Hono<CallEnv>().route('/template', templateCalls).route('/form', formCalls)
