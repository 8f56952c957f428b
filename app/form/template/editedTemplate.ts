import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import {
  GIVEN_TO_TEMPLATE,
  type FormRecipientList,
  type FormTemplate,
  type FormType,
  type NewFormTemplate,
} from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { duplicateQuestion, newNumber, prepareQuestion } from './questions'

/** A template on its way: the server gives it an id when its editor opens. */
export type EditedTemplate = NewFormTemplate & Partial<Pick<FormTemplate, 'id' | 'version' | 'position'>>

/** The name under which the words of a template are kept until they are saved. */
export const keptName = ({ id }: Pick<EditedTemplate, 'id'>) => `formTemplate/${id ?? 'new'}`

/** A new template, which its creator sees, and nobody else for now. */
export function newTemplate(type: FormType): EditedTemplate {
  const language = ZvLanguageService.getLanguage()
  const template = FormCacheService.getDefaultConfigForNewTemplate(type)
  for (const item of template.items) prepareQuestion(item, language)
  return {
    ...template,
    title: { [language]: '' },
    selectRestriction: { userIds: [UserService.getUserId()!], userGroupIds: [] },
  }
}

const asNewList = ({ id: _id, ...list }: FormRecipientList) => ({ ...list, notPersistedClientId: newNumber() })

/** A draft with everything that the template has; its name tells it apart. */
export function duplicateTemplate(template: EditedTemplate): EditedTemplate {
  const { title, recipients, items } = template
  const languages = new Set([ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()])
  const nameOf = ([language, name]: [string, string]) =>
    [language, name && languages.has(language) ? `[${t('common.label.copy')}] ${name}` : name] as const
  const given: readonly string[] = GIVEN_TO_TEMPLATE
  const own = Object.entries(template).filter(([field]) => !given.includes(field))
  return {
    ...(Object.fromEntries(own) as unknown as EditedTemplate),
    published: false,
    title: Object.fromEntries(Object.entries(title).map(nameOf)),
    recipients:
      recipients &&
      Object.fromEntries(Object.entries(recipients).map(([stage, lists]) => [stage, lists.map(asNewList)])),
    items: items.map(duplicateQuestion),
  }
}
