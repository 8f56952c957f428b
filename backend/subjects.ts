import type { Hono } from 'hono'
import type { CallEnv } from './frame/call'
import { authenticationService } from './account/authenticationService'
import { badgeService } from './notification/badgeService'
import { contentService } from './channel/contentService'
import { documentService } from './document/documentService'
import { groupService } from './group/groupService'
import { imageService } from './document/imageService'
import { messageService } from './chat/messageService'
import { registrationService } from './account/registrationService'
import { tenantService } from './tenant/tenantService'
import { userService } from './user/userService'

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
