import { Hono } from 'hono'
import type { CallEnv } from '../../call'
import { imports } from './imports'
import { passwordReset } from './passwordReset'
import { profiles } from './profiles'
import { search } from './search'
import { settings } from './settings'
import { userGroups } from './userGroups'

/** Fixed words come before the routes that begin with a user's id. */
export const userService = new Hono<CallEnv>()
  .route('/', passwordReset)
  .route('/search', search)
  .route('/usergroup', userGroups)
  .route('/import', imports)
  .route('/', profiles)
  .route('/', settings)
