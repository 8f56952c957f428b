/*
 * Turns calls for forms and templates into HTTP requests below the flow base URL. Path pieces are
 * encoded and joined first, then the request goes out through the shared client, and most calls
 * hand back just the response body. Nothing is cached or caught here, so a failed request rejects
 * towards the caller. The user id is read from the session at the moment of the call.
 */
import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import { sendNew } from '@/shell/http/sendNew'
import type { PlaceOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import type { FormAction, FormExportData, FormInstance, FormTemplate, MultipleIdValue, NewFormTemplate } from './Form'

/** Ids also come from links into the app: each stays one segment of the path. */
const url = (...path: string[]) => BaseUrl.flow + path.map(encodeURIComponent).join('/')

const get = async <T>(...path: string[]) => (await http.get<T>(url(...path))).data
/**
 * The body comes before the path because the path is a rest parameter and has to be last.
 */
const post = async <T>(body: unknown, ...path: string[]) => (await http.post<T>(url(...path), body)).data
const put = async <T>(body: unknown, ...path: string[]) => (await http.put<T>(url(...path), body)).data
/** Visitors have addresses of their own. */
const area = (isPublic: boolean) => (isPublic ? ['public'] : [])

/** A new form for the server, which gives it its id. */
const withoutId = (form: FormInstance) => ({ ...form, id: undefined })

/** The calls for forms, campaigns and surveys. Those named "public" are for visitors. */
export const FormDataService = {
  loadFormTemplates: () => get<FormTemplate[]>('template'),
  loadPublicFormTemplates: () => get<FormTemplate[]>('template', 'public'),
  markFormTemplateAsFavorite: (templateId: Id, favorite: boolean) =>
    put<FormTemplate>({ favorite }, 'template', templateId, 'favorite'),

  loadFormAssignments: () => get<FormInstance[]>('form', 'assignment'),
  loadAllForms: (templateId: Id) => get<FormInstance[]>('form', 'template', templateId),
  loadMyInitForms: (templateId: Id) =>
    get<FormInstance[]>('form', 'template', templateId, 'user', UserService.getUserId() ?? '', 'state', 'init'),
  loadFormTemplateMultipleIds: (templateId: Id) => get<MultipleIdValue[]>('form', 'template', templateId, 'multiple'),
  loadFormsWithMultipleId: (templateId: Id, refId: Id) =>
    get<FormInstance[]>('form', 'template', templateId, 'multiple', refId),
  loadAllFormsExport: (templateId: Id) => get<FormExportData>('form', 'template', templateId, 'export'),
  // Ids are encoded one by one before joining: a templateId "a/b" with refId "c" gives
  // form/template/a%2Fb/multiple/c/export.
  loadMultipleExport: (templateId: Id, refId: Id) =>
    get<FormExportData>('form', 'template', templateId, 'multiple', refId, 'export'),

  loadForm: (formId: Id) => get<FormInstance>('form', formId),
  // For visitors the path becomes form/public, otherwise the spread adds nothing and it stays
  // form.
  createForm: (form: FormInstance, isPublic = false) => post<FormInstance>(withoutId(form), 'form', ...area(isPublic)),
  updateForm: (form: FormInstance, isPublic = false) => put<FormInstance>(form, 'form', form.id, ...area(isPublic)),
  // Calls the client directly because the put helper has no parameter for request options.
  processForm: async (action: FormAction, isPublic = false) =>
    (await http.put<FormInstance>(url('form', 'action', ...area(isPublic)), action, { zvSetsOff: true })).data,
  // Resolves to the client's whole response, not to its body as the calls through the put helper
  // do.
  markFormAsRead: (formId: Id) => http.put(url('form', formId, 'read'), { userId: UserService.getUserId() }),
  deleteForm: (formId: Id) => http.delete(url('form', formId)),

  // These are for administrators.
  loadFormTemplatesForAdminRealm: () => get<FormTemplate[]>('template', 'admin'),
  createFormTemplate: (template: NewFormTemplate & { cmId?: string; position: number }) =>
    sendNew<FormTemplate>(url('template'), template),
  // The id is sent twice, in the path and within the template itself.
  updateFormTemplate: (template: FormTemplate) => put<FormTemplate>(template, 'template', template.id),
  // The await keeps a failed deletion rejecting, while void drops the response so that callers get
  // no value.
  deleteFormTemplate: async (templateId: Id) => void (await http.delete(url('template', templateId))),
  reorderFormTemplates: (templateOrders: PlaceOf<'templateId'>[]) =>
    put<unknown>({ templateOrders }, 'template', 'order'),
}
