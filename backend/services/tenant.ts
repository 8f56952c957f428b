/*
 * Sets up the Hono app that the service table calls `tenant`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const tenantService = new Hono<CallEnv>()
