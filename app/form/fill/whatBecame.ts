import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { tellImpossible, tellOnce } from '@/ui/modal/tellIfImpossible'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { FormInstance } from '../data/Form'

const steps = { INIT: 'sent', L1: 'sent', L2: 'passed_on', CONFIRM: 'completed', CANCEL: 'rejected' } as const

/** The step that has brought a form to its state: there is one way to each. */
const lastStep = ({ histories, flowState }: FormInstance) => histories.find(({ to }) => to === flowState)

/** Whether somebody else has taken the last step. Who stays anonymous counts as such; a sending gives each reader a form. */
export function isTakenByOthers(form: FormInstance) {
  const step = lastStep(form)
  return Boolean(step && step.from !== 'INIT' && !form.config.multiple && step.userId !== UserService.getUserId())
}

async function nameOfOther(form: FormInstance) {
  const userId = isTakenByOthers(form) && lastStep(form)?.userId
  const user = userId ? await UserCacheService.getUser(userId) : undefined
  return typeof user === 'object' && !user.userLoadingError ? user.smallProfile.userDisplayName : undefined
}

/**
 * Tells what has become of a form that went on without its editor, and through whom, as far as its history says so. `rest` is
 * the end of the key of what follows from that.
 */
export async function tellWhatBecame(form: FormInstance | undefined, rest: 'as_it_is_now' | 'last_words_left') {
  if (!form) return tellImpossible()
  const userDisplayName = await nameOfOther(form)
  const step = steps[form.flowState]
  const sentences = [
    t(`form-view-answers.popup.body.${userDisplayName && step !== 'sent' ? (`${step}_by` as const) : step}`, {
      userDisplayName,
    }),
    t(`form-view-answers.popup.body.${rest}`),
  ]
  tellOnce(t('common.popup.title.not_possible_anymore'), sentences.join(' '))
}
