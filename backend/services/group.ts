/*
 * Sets up the Hono app that the service table calls `group`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const groupService = new Hono<CallEnv>()
