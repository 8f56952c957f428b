import { BaseUrl } from '@/shell/config'
import { get, post, put } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { sendNew, sendOnce } from '@/shell/http/sendNew'
import type { Id } from '@/shell/records'

/** The calls for one kind of the organisation's records, such as its calendars. */
export function recordCalls<Entity extends { id: Id }>(kind: string, service: 'content' | 'flow' = 'content') {
  /** Ids also come from links into the app: each stays one segment of the path. */
  const url = (...path: string[]) => BaseUrl[service] + [kind, ...path.map(encodeURIComponent)].join('/')

  const load = async () => get<Entity[]>(url())
  const saveEntry = async (id: Id, entry: { entryId: Id }) => put<Entity>(url(id, 'entry', entry.entryId), entry)

  return {
    /** Loads the records that the user may see. */
    load,
    loadPublic: async () => get<Entity[]>(url('public')),
    /** For administrators: loads all records that there are. */
    loadAll: async () => get<Entity[]>(url('admin')),
    create: (record: Omit<Entity, 'id'>) => sendNew<Entity>(url(), record),
    update: async (record: Entity) => put<Entity>(url(record.id), record),
    remove: async (id: Id) => void (await http.delete(url(id))),
    markAsFavorite: async (id: Id, favorite: boolean) => put<Entity>(url(id, 'favorite'), { favorite }),
    reorder: async (positions: object) => void (await http.put(url('order'), positions)),

    /* Changes of single entries; each gives the whole record. */
    addEntry(id: Id, entry: object) {
      const entriesOf = (record: Entity & { entries?: { entryId: Id }[] }) => (record.id === id && record.entries) || []
      return sendOnce(
        entry,
        async () => (await load()).flatMap(entriesOf),
        async (made) =>
          made ? saveEntry(id, { ...entry, entryId: made.entryId }) : post<Entity>(url(id, 'entry'), entry),
      )
    },
    saveEntry,
    async removeEntry(id: Id, entryId: Id) {
      const { data } = await http.delete<Entity | undefined>(url(id, 'entry', entryId))
      // A first try can have deleted it, whose answer was lost.
      return data ?? (await load()).find((record) => record.id === id)!
    },
  }
}

export type RecordCalls<Entity extends { id: Id }> = ReturnType<typeof recordCalls<Entity>>
