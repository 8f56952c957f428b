import type { Server } from 'node:http'
import type { Id } from '@/shell/records'
import type { ChatMessage } from '@/group/Group'
import { isMember } from './membership'
import { startBroker, type Broker } from './stomp'
import type { Tenant } from './tenant'
import { findTenant } from './tenantKeys'
import { endTokens, readToken } from './tokens'

interface Listener {
  tenantKey: string
  userId: Id
  token: string
}

/** The chat socket of each running server, with the organisations that it serves. */
const running = new Map<Broker<Listener>, Map<string, Tenant>>()

const topicOf = (groupId: Id) => `/topic/service.message.v1.group.${groupId}.messages`
const groupIn = (topic: string) => /^\/topic\/service\.message\.v1\.group\.([^.]+)\.messages$/.exec(topic)?.[1]

/** Opens the chat socket at "/chat". The address carries the token, so it must never be logged. */
export function startSocket(
  server: Server,
  tenants: Map<string, Tenant>,
  release?: (send: () => void) => void,
  tellsChanges = true,
) {
  const broker = startBroker<Listener>(server, {
    path: '/chat',
    release,
    tellsChanges,
    whoIs(query) {
      const tenant = findTenant(tenants, query.get('X-TENANT-KEY') ?? '')
      const token = query.get('X-AUTH-TOKEN') ?? ''
      const session = tenant && readToken(tenant, token)
      return session && { tenantKey: tenant.properties.tenantKey, userId: session.user.id, token }
    },
    /** Blocked and deleted users hear nothing more, nor do those who have lost the group, by whatever change. */
    mayListen({ tenantKey, userId }, topic) {
      const tenant = tenants.get(tenantKey)
      const user = tenant?.users.get(userId)
      const group = tenant?.groups.get(groupIn(topic) ?? '')
      return Boolean(tenant && group && user?.enabled && isMember(tenant, group, user))
    },
  })
  running.set(broker, tenants)
  return {
    ...broker,
    stop() {
      running.delete(broker)
      broker.stop()
    },
  }
}

function* brokersOf(tenant: Tenant) {
  const { tenantKey } = tenant.properties
  for (const [broker, tenants] of running) if (tenants.get(tenantKey) === tenant) yield broker
}

/** False once a server has stopped or begun anew with other data. */
export const isServed = (tenant: Tenant) => !brokersOf(tenant).next().done

/** Sends a message to all who have the chat open, its writer included. */
export function publishMessage(tenant: Tenant, groupId: Id, message: ChatMessage) {
  const isFor = ({ tenantKey }: Listener) => tenantKey === tenant.properties.tenantKey
  for (const broker of brokersOf(tenant)) broker.publish(topicOf(groupId), message, isFor)
}

/** Tells the clients of some people, or of all, that something there has changed. */
export function announceChange(tenant: Tenant, isFor: (userId: Id) => boolean = () => true) {
  const { tenantKey } = tenant.properties
  for (const broker of brokersOf(tenant))
    broker.announceChange((who) => who.tenantKey === tenantKey && isFor(who.userId))
}

/** Signs a user out everywhere, open chats included, but for the session with one token. */
export function endSessions(tenant: Tenant, userId: Id, but?: string) {
  endTokens(tenant, userId, but)
  const { tenantKey } = tenant.properties
  for (const broker of brokersOf(tenant))
    broker.drop((who) => who?.tenantKey === tenantKey && who.userId === userId && !readToken(tenant, who.token))
}
