/*
 * Sets up the Hono app that the service table calls `badge`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const badgeService = new Hono<CallEnv>()
