import { Hono } from 'hono'
import type { CallEnv } from '../../call'

export const userService = new Hono<CallEnv>()
