/*
 * Sets up the Hono app that the service table calls `message`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const messageService = new Hono<CallEnv>()
