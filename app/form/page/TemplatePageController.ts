import { computed, ref, watch } from 'vue'
import { NavigationService } from '@/navigation/NavigationService'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { userServices } from '@/shell/subjects'
import { useRefreshWhileShown, useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { useViewEvents } from '@/shell/useViewEvents'
import { ModalPresenterService } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import type { FormTemplateWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { useNewForm } from './useNewForm'
import { useTemplateLists } from './useTemplateLists'

/** The page of one template; every template has its own. */
export function useTemplatePageController(templateId: Id) {
  const newForm = useNewForm(templateId, () => follow())
  /** The template. When it is closed, whoever is writing a form keeps the page, and with it the words. */
  const wrapper = computed<FormTemplateWrapper | undefined>(
    (before) =>
      FormCacheService.getCachedFormTemplateWrapper(templateId) ?? (newForm.isOpen.value ? before : undefined),
  )
  /** The templates couldn't be loaded: nobody knows whether there is this one. */
  const hasFailed = ref(false)
  /** Whoever withdraws or deletes the template from here knows why it goes. */
  const isEdited = ref(false)
  /** Counts the visits: what was new at the last one is not marked any more. */
  const visit = ref(0)
  let isShown = false

  /** Whether the user sees the lists: whoever follows a link to one form hasn't seen the others below it. */
  const isInSight = () => isShown && !ModalPresenterService.isModalDialogOpen()
  const lists = useTemplateLists(templateId, isInSight)
  const seeAll = () => wrapper.value && lists.seeAll(wrapper.value)

  async function load(isFirst = false) {
    hasFailed.value = false
    await userServices.started
    const found = await FormCacheService.findFormTemplateWrapper(templateId).catch(() => 'failed' as const)
    hasFailed.value = found === 'failed'
    if (!isShown || found === 'failed') return
    if (found) await lists.load(found, isFirst)
    else if (!newForm.isOpen.value) {
      if (!isEdited.value) NotificationFactory.info(t('navigation.notification.error.title.no_access_to_this_entry'))
      NavigationService.leaveLostPlace(templateId)
    }
  }
  const reload = () => load()
  /** A hidden page loads when it is shown again. */
  const follow = () => void (isShown && reload())

  /** Whoever comes to write something new has it open, once. */
  async function write() {
    const { write: isWanted, ...query } = router.currentRoute.value.query
    if (!isWanted || !isShown || !wrapper.value) return
    await router.replace({ query })
    await newForm.open()
  }

  function entered() {
    isShown = true
    visit.value++
    NavigationService.closeTheWronglyOpenedArticleDialog()
    // After the start the badges begin to load, and the rows show them.
    ZvUpdateService.afterStartup('instance-list', () => void load(true).then(write), true)
  }
  useViewEvents({ entered, left: () => void (isShown = false) })
  useResumeWhileShown(`template/${templateId}`, seeAll)
  watch(ModalPresenterService.isModalDialogOpen, (isCovered) => isCovered || seeAll())
  // Somebody has deleted or withdrawn the template: its reader is led home.
  watch(wrapper, (now) => now || !UserService.signedIn() || follow())
  // A form that has ceased to wait is done, or was deleted: the list of what is done has to ask which.
  watch(
    () => lists.waiting.value.length,
    (now, before) => {
      if (now < before && isShown && wrapper.value && UserService.signedIn()) void lists.refresh(wrapper.value)
    },
  )
  appEvents.use('badges:forms', follow)
  appEvents.use('form-questions-answered', follow)
  appEvents.use('form:deleted', follow)
  appEvents.use('form_probably_already_sent', follow) // in another window, say
  // The page asks itself: no badge tells what its user has sent from another device, or how far a survey has come.
  useRefreshWhileShown(`template-lists/${templateId}`, () => wrapper.value && lists.refresh(wrapper.value))

  return { wrapper, hasFailed, isEdited, visit, lists, newForm, reload }
}
