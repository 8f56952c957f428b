import type { Hono } from 'hono'
import type { CallEnv } from '../call'
import { authenticationService } from './authentication'
import { badgeService } from './badge'
import { contentService } from './content'
import { documentService } from './document'
import { groupService } from './group'
import { imageService } from './image'
import { messageService } from './message'
import { registrationService } from './registration'
import { tenantService } from './tenant'
import { userService } from './user'

/** Every service by its name in the address: `/service/{name}/v1/…`. */
export const services: Record<string, Hono<CallEnv>> = {
  authentication: authenticationService,
  badge: badgeService,
  content: contentService,
  document: documentService,
  group: groupService,
  image: imageService,
  message: messageService,
  registration: registrationService,
  tenant: tenantService,
  user: userService,
}
