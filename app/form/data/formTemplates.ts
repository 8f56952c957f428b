import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { sameSession, watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import { isOfOthers } from '@/content/readers'
import type { FormTemplateWrapper, FormType } from './Form'
import { formAssignments } from './formAssignments'
import { FormDataService } from './FormDataService'
import { formTemplateStore } from './formTemplateStore'

const loads = singleFlight(async (isOver) => {
  const hasContent = formTemplateStore.all().length > 0
  formTemplateStore.setState(hasContent ? 'form_templates_refreshing' : 'form_templates_loading')
  const isUser = UserService.signedIn()
  try {
    const request = isUser ? FormDataService.loadFormTemplates() : FormDataService.loadPublicFormTemplates()
    const hasNew = formTemplateStore.take(await sameSession(request))
    formTemplateStore.setState('form_templates_loaded')
    if (isUser) void formAssignments.refreshAnew()
    if (isUser && hasNew) appEvents.send('refresh-badges')
    return formTemplateStore.visible()
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'FormCacheService: Error loading form templates')
    formTemplateStore.setState(hasContent ? 'form_templates_refreshing_error' : 'form_templates_loading_error')
    throw error
  }
})

/** Nothing when there is no such template. Fails when it isn't held and the templates can't be loaded. */
async function findFormTemplateWrapper(templateId: Id): Promise<FormTemplateWrapper | undefined> {
  const held = formTemplateStore.find(templateId)
  if (held) return held
  await loads.join()
  return formTemplateStore.find(templateId)
}

function showFavorite(favorite: boolean, id: Id) {
  const held = formTemplateStore.find(id)
  if (held) held.formTemplate.favorite = favorite
  formTemplateStore.changed()
}

const favorites = createSavedMarks({
  name: 'form',
  send: (favorite: boolean, id: Id) => FormDataService.markFormTemplateAsFavorite(id, favorite),
  take: formTemplateStore.merge,
  show: showFavorite,
})

/** Makes a template a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
async function markFormTemplateAsFavorite({ formTemplate }: FormTemplateWrapper) {
  const { id, favorite: isOn } = formTemplate
  const isOver = watchSession()
  try {
    await favorites.toggle(id, isOn, (favorite) => showFavorite(favorite, id))
    if (loads.isRunning()) void refresh().catch(() => undefined) // its answer can be older; a failure is reported there
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'FormCacheService: Error marking form as favorite', { tell: true })
  }
}

/** What is new in all templates of each kind. */
function getBadgeCountSum() {
  const sumOf = (type: FormType) =>
    formTemplateStore
      .visible()
      .filter(({ formTemplate }) => formTemplate.type === type)
      .reduce((sum, { badges }) => sum + (badges?.sum ?? 0), 0)
  return {
    newBadgeCountForms: sumOf('form'),
    newBadgeCountCampaigns: sumOf('campaign'),
    newBadgeCountSurveys: sumOf('survey'),
  }
}

function reset() {
  loads.forget()
  formTemplateStore.reset()
}

const dropOthers = () => void (isOfOthers(formTemplateStore.reader()) && reset())

/** Loads the templates: those of the user, or of the public area. */
function refresh() {
  dropOthers()
  return loads.joinNext()
}

export const startFormMarks = favorites.start

export const formTemplates = {
  refresh,
  findFormTemplateWrapper,
  markFormTemplateAsFavorite,
  getBadgeCountSum,
  dropOthers,
  reset,
}
