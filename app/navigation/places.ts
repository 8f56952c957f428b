import type { RouteLocation } from 'vue-router'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'

/** Places without an id of their own have a fixed one here; for the others it is the value of `param`. */
export const areas = {
  dashboard: { state: 'home.main.dashboard', key: 'dashboard', fixedId: 'dashboard_dummy_id' },
  userdirectory: { state: 'home.main.userdirectory', key: 'userdirectory', fixedId: 'userdirectory_dummy_id' },
  myArticles: { state: 'home.main.my-articles', key: 'my-articles', fixedId: 'all_content_dummy_id' },
  myDocuments: { state: 'home.main.my-documents', key: 'my-documents', fixedId: 'my_documents_dummy_id' },
  myEvents: { state: 'home.main.my-events', key: 'my-events', fixedId: 'my_events_dummy_id' },
  quiz: { state: 'home.main.quiz', key: 'quiz', fixedId: 'quiz_dummy_id' },
  formTemplate: { state: 'home.main.instance-list', key: 'form-template', param: 'formTemplateId' },
  calendar: { state: 'home.main.calendar', key: 'calendar', param: 'calendarId' },
  map: { state: 'home.main.map', key: 'map', param: 'mapId' },
  documentDispatchDefinition: {
    state: 'home.main.dispatch-definition',
    key: 'dispatch-definition',
    param: 'dispatchDefinitionId',
    /** The screen of a delivery's batches, which are no places of their own: back leads from them to the delivery. */
    below: 'home.main.deliver-dispatch-mapping',
  },
} as const

export type AreaType = keyof typeof areas
export const areaOf = (type: AreaType): { state: string; key: string; fixedId?: Id; param?: string; below?: string } =>
  areas[type]

/** The place to which an address leads. */
export function placeAt({ name, params }: Pick<RouteLocation, 'name' | 'params'>) {
  const type = (Object.keys(areas) as AreaType[]).find((each) =>
    [areaOf(each).state, areaOf(each).below].includes(String(name)),
  )
  return type && { type, id: areaOf(type).fixedId ?? String(params[areaOf(type).param!]) }
}

/** The id of the place of this kind that is on screen, if one is. */
export function openId(type: AreaType) {
  const place = placeAt(router.currentRoute.value)
  return place?.type === type ? place.id : undefined
}
type EntryType = AreaType | 'group' | 'channel' | 'external' | 'app-admin-realm'

/** One place that the user has visited. */
export interface NavigationHistoryEntry {
  type: EntryType
  /** In the admin console the name of the state. */
  id: Id
  /** The parameters of a state of the admin console. */
  params?: Record<string, string>
}
