/*
 * Sets up the Hono app that the service table calls `authentication`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const authenticationService = new Hono<CallEnv>()
