/*
 * Sets up the Hono app that the service table calls `registration`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const registrationService = new Hono<CallEnv>()
