import { is } from 'quasar'
import { onScopeDispose } from 'vue'
import { rootEvents, type EventNotice } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { mergeRecords } from '@/tenant/mergeChanges'
import { changesOf } from '@/tenant/tenantChanges'
import type { EditedEvent, EventWrapper, StoredEvent } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { completed, editedFields, savedFields } from './editedEvent'
import { attempt, findSent } from './sendEvent'

/** What is changed bit by bit, by several people at once. */
function partsOf(event: EditedEvent) {
  const { documentGalleryIds, options, reminder } = editedFields(completed(event))
  return { documentGalleryIds, options, reminder }
}

/** What has changed in an event, but for those parts. Start and end are one: half of a period doesn't fit somebody else's. */
function changesIn(event: EditedEvent, before: EditedEvent) {
  const now = editedFields(completed(event))
  const all = changesOf(editedFields(completed(before)), now)
  const { documentGalleryIds: _files, options: _options, reminder: _reminder, ...changes } = all
  const { selectedDate, selectedEnd } = now
  return 'selectedDate' in changes || 'selectedEnd' in changes ? { ...changes, selectedDate, selectedEnd } : changes
}

const settingsOf = (event: EditedEvent) => ({ ...partsOf(event).options, ...partsOf(event).reminder })

type News =
  | 'reload_event'
  | 'reload_canceled_event'
  | 'event_poll_closed_by_other_person'
  | 'event_deleted_by_other_person'
const newsOf: Partial<Record<EventNotice['change'], News>> = {
  updated: 'reload_event',
  canceled: 'reload_canceled_event',
  finalized: 'event_poll_closed_by_other_person',
  deleted: 'event_deleted_by_other_person',
}

/** Tells what has happened to the event. While it is there, the user can stay to copy what is typed. */
function tell(what: News, userDisplayName: string) {
  const texts = [t(`events.popup.title.${what}`), t(`events.popup.body.${what}`, { userDisplayName })] as const
  return what === 'event_deleted_by_other_person'
    ? ZvPopupService.alert(...texts)
    : ZvPopupService.confirm(...texts, t('common.button.yes_reload'))
}

/**
 * While an event is edited, tells the user what others do with it. The editor closes when there is nothing left to edit,
 * or when the user wants to see the event as it is now; else everything typed stays.
 */
export function watchOthers(
  group: { id: Id },
  opened: EditedEvent,
  close: (result?: EventWrapper | 'deleted') => void,
) {
  let { id } = opened
  /** The states of the event that the user has seen, sent or decided to overwrite. */
  let known = [opened]
  /** What the user's changes began with. */
  let base = opened
  let isOverwriting = false
  let popup: ReturnType<typeof tell> | undefined

  async function reload(id: Id) {
    try {
      const event = await EventCacheService.load(group, id)
      close(event ? EventCacheService.getEventWrapper(group.id, id) : 'deleted')
    } catch (error) {
      reportFailure(error, 'ZvEditEventService: Error reloading an event that others have changed')
      close()
    }
  }

  /** The newest news takes the place of what was told before. True when the user goes on with what is typed. */
  async function ask(id: Id, what: News, userDisplayName: string) {
    popup?.close()
    popup = tell(what, userDisplayName)
    const answer = await popup
    if (answer && what === 'event_deleted_by_other_person') close('deleted')
    else if (answer) await reload(id)
    return answer === false
  }

  rootEvents.use('update:event', async ({ eventId, change, userDisplayName }) => {
    const news = newsOf[change]
    if (news && eventId === id && (await ask(eventId, news, userDisplayName))) isOverwriting = true
  })
  onScopeDispose(() => popup?.close())

  /** The event as the server has it after the user's own save. */
  function know(event: StoredEvent) {
    id = event.id
    known = [event]
    base = event
  }

  /**
   * Asks the server before a save, since only the group on screen hears of changes, and nobody of those to a draft. False when
   * the save would undo some that the user hadn't heard of. A new event can be there already.
   */
  async function loadNewest(edited: EditedEvent, sentAsNew?: EditedEvent) {
    const stored = sentAsNew && !id && (await withSpinner(() => findSent(group, sentAsNew)))
    if (stored) know(stored)
    if (!id) return undefined
    const load = async () => ({ event: await EventCacheService.load(group, id!) })
    const found = await attempt('save', group, () => withSpinner(load))
    if (!found) return false
    const { event } = found
    const news = unheardNews(edited, event)
    if (!news) {
      isOverwriting = false
      return event
    }
    const goesOn = await ask(id, news, t('events.label.somebody'))
    if (goesOn && event?.state === opened.state) known = [event] // the next save overwrites it
    return false
  }

  /** What others have done that the save would undo, unless the user has heard of it and goes on. */
  function unheardNews(edited: EditedEvent, newest?: EditedEvent): News | undefined {
    if (!newest) return 'event_deleted_by_other_person'
    if (newest.state !== opened.state) return 'event_poll_closed_by_other_person'
    if (isOverwriting || known.some((version) => is.deepEqual(savedFields(version), savedFields(newest))))
      return undefined
    if (newest.canceled) return 'reload_canceled_event'
    return isUndoing(edited, newest) ? 'reload_event' : undefined
  }

  /** Whether the user has changed the same as somebody else, to something else. */
  function isUndoing(edited: EditedEvent, newest: EditedEvent) {
    const changes = (event: EditedEvent): Record<string, unknown> => ({
      ...changesIn(event, base),
      ...changesOf(settingsOf(base), settingsOf(event)),
    })
    const own = changes(edited)
    return Object.entries(changes(newest)).some(([name, value]) => name in own && !is.deepEqual(own[name], value))
  }

  /**
   * What only others have changed stays, and so do the files of both: texts can be written again, but a file that others
   * have added would be deleted for everybody.
   */
  function merge(_before: EditedEvent, edited: EditedEvent, newest: EditedEvent) {
    const own = changesIn(edited, base)
    const theirs = Object.keys(changesIn(newest, base)).filter((name) => !(name in own)) as (keyof EditedEvent)[]
    const { id, published, lastModified } = newest // a draft can have come out meanwhile
    const merged = {
      ...edited,
      ...Object.fromEntries(theirs.map((name) => [name, newest[name]])),
      ...mergeRecords(partsOf(base), partsOf(edited), partsOf(newest)),
      id,
      published,
      lastModified,
    }
    known = [newest, merged] // its answer can be lost on the way
    return merged
  }

  return { loadNewest, merge, know }
}
