/*
 * Sets up the Hono app that the service table calls `image`.
 */
import { Hono } from 'hono'
import type { CallEnv } from '../call'

export const imageService = new Hono<CallEnv>()
