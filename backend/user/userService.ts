import { Hono } from 'hono'
import type { CallEnv } from '../frame/call'
import { imports } from './importCalls'
import { profiles } from './profileCalls'
import { search } from './searchCalls'
import { settings } from './settings'
import { userGroups } from './userGroups'

/** Fixed words come before the routes that begin with a user's id. */
export const userService = new Hono<CallEnv>()
  .route('/search', search)
  .route('/usergroup', userGroups)
  .route('/import', imports)
  .route('/', profiles)
  .route('/', settings)
