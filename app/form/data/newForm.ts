/*
 * Makes the starting form for someone who begins to fill in a template. The template is looked up
 * among the visible ones, its shared fields are copied, and `wrapForm` sorts the items and adds
 * the display data.
 */
import type { Id, Whole } from '@/shell/records'
import type { FormContent, FormWrapper } from './Form'
import { formTemplates } from './formTemplates'
import * as formWrappers from './formWrappers'

const contentOf = (template: FormContent): Whole<FormContent> => ({
  type: template.type,
  title: template.title,
  description: template.description,
  languagesDocumentEmbeddedGalleryIds: template.languagesDocumentEmbeddedGalleryIds,
  config: template.config,
  flowType: template.flowType,
  items: template.items,
  stateMessages: template.stateMessages,
  anonymous: template.anonymous,
  notifications: template.notifications,
  recipients: template.recipients,
})

/** A new form that the server doesn't have yet: its id is empty. Nothing when the template isn't held. */
export function generateFormWrapperInstance(templateId: Id): FormWrapper | undefined {
  // A template whose kind is switched off counts as not held here, too.
  const template = formTemplates.find(templateId)?.formTemplate
  if (!template) return undefined
  // The JSON round trip makes a deep copy: `sortItems` in `wrapForm` renews only the items and
  // their options, so nested objects such as `config` would otherwise be shared with the cached
  // template.
  return formWrappers.wrapForm({
    ...(JSON.parse(JSON.stringify(contentOf(template))) as FormContent),
    id: '',
    templateId,
    templateVersion: template.version,
    flowState: 'INIT',
    histories: [],
    assignedToMe: false,
    createdByMe: true,
    preview: false,
  })
}
