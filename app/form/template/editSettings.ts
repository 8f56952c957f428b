import { extend } from 'quasar'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import type { FormTemplate } from '../data/Form'
import type { EditedTemplate } from './editedTemplate'
import { openSettings, type EditedSettings } from './settings'

/** The settings as they are being changed. They outlive the end of a session, as the template below them does. */
export const editSettings = (template: EditedTemplate, closeModal: CloseModal<FormTemplate>) =>
  useWorkingCopy<EditedSettings, FormTemplate>({
    name: 'FormTemplateSettingsController',
    record: openSettings(extend(true, {}, template)),
    closeModal,
    keep: { name: `formTemplateSettings/${template.id}`, rarely: true },
  })
