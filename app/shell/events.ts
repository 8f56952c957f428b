import { onScopeDispose } from 'vue'

/** Application events that every listener hears, screens included, with what they carry. */
export interface AppEvents {
  /** Pictures that lie over a page close when it leaves the screen. */
  'close-fullscreen-view': undefined
  /** With `asks`, a dialog with changes stays and asks. */
  'close-all-modals': { automaticSignOut?: boolean; asks?: boolean } | undefined
  /** The user doesn't wait any longer for the work behind a spinner, which goes on. */
  'spinner:left': undefined
  /** Something has come for a form that was closed over its user's head. They can have opened it again meanwhile. */
  'kept-form:added': { key: string; added: object }
  'user:signout': undefined
  /** Visitors' screens lead to the sign-in; elsewhere it is the first screen. */
  'user:wants-sign-in': undefined
  'language:changed': string
  'error:maintenance': undefined
  'update-service:after-startup': undefined
  /** The user has changed the details of a group's document, or deleted it. */
  'update:document-changed': undefined
  'push-notification:new': PushMessage
  'push-notification:clicked': PushMessage
  'push-notification:tasks-finished': string | undefined
  'usertoken:groups-have-changed': undefined
  'usertoken:channels-have-changed': undefined
  'usertoken:calendars-have-changed': undefined
  'usertoken:maps-have-changed': undefined
  'usertoken:links-have-changed': undefined
  'usertoken:role-changed': { hasRoleAdmin: boolean; hasRoleSuperior: boolean }
  'outbound-authentication-user:sign-out': undefined
  'app-config:edit-location': { mapId: string; entryId: string }
  'groups:change-group': unknown
  'group:new': unknown
  'channel:new': unknown
  'badges:event:changed': unknown
  'badges:member:changed': unknown
}

/** Application events between services only; screens don't hear them. */
export interface RootEvents {
  'zv-startup-completed': undefined
  'user:signin': undefined
  /** The user signs out; the token is still there. */
  'user:leaves': undefined
  /** What the user was writing waits; the start screen comes next. `isExpected`: the user has asked for it. */
  'user:session-ended': { userId: string; isExpected: boolean }
  /** Somebody else has done something with an event of a group. */
  'update:event': EventNotice
  'update:members-changed': { userId: string; groupId: string; creationDate: number }
  'update:current-user-is-owner-now': undefined
  /** The group was deleted, or the user taken out of it. */
  'update:group-lost': { groupId: string }
}

export interface PushMessage {
  notId?: string
  count?: number
  [field: string]: unknown
}
export interface EventNotice {
  groupId: string
  eventId: string
  change: 'new' | 'updated' | 'canceled' | 'finalized' | 'deleted' | 'answered'
  userDisplayName: string
}

type Handler<T> = (data: T) => void

function createBus<Events>() {
  const handlers = new Map<keyof Events, Set<Handler<never>>>()

  /** Calls the handler at each event; the returned function ends that. */
  function on<K extends keyof Events>(name: K, handler: Handler<Events[K]>) {
    const listening = handlers.get(name) ?? new Set()
    handlers.set(name, listening.add(handler))
    return () => void listening.delete(handler)
  }

  /** Tells every listener, in the order in which they came; one that fails doesn't keep it from the others. */
  function send<K extends keyof Events>(
    name: K,
    ...[data]: undefined extends Events[K] ? [data?: Events[K]] : [data: Events[K]]
  ) {
    for (const handler of [...(handlers.get(name) ?? [])] as Handler<Events[K]>[]) {
      try {
        handler(data as Events[K])
      } catch (error) {
        // As for an event of the page itself: reported as uncaught, and the next listener goes on.
        reportError(error)
      }
    }
  }

  /** As `on`, for as long as the calling component lives. */
  const use: typeof on = (name, handler) => {
    const stop = on(name, handler)
    onScopeDispose(stop)
    return stop
  }

  return { on, send, use }
}

export const appEvents = createBus<AppEvents>()
export const rootEvents = createBus<RootEvents>()
