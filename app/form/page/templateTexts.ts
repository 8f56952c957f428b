import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { FormTemplate } from '../data/Form'

/** The headings over what waits and what is done, and what stands there when there is nothing, as keys of texts. */
export function templateTexts({ type, config, currentUserHasPermissionToStartProcess: maySend }: FormTemplate) {
  const permission = maySend && config.activeInInternalArea ? 'with' : 'without'
  const allTexts = {
    form: {
      waiting: 'form_new_for_processing',
      others: 'form_list',
      empty: `no_form_has_been_sent_yet.${permission}_permission_to_send_in`,
    },
    campaign: {
      waiting: 'campaign_new_unread',
      others: `campaign_list_campaign-${maySend ? 'sender' : 'recipients'}`,
      empty: 'no_campaign_has_been_sent_yet',
    },
    survey: { waiting: 'survey_new_unread', others: 'survey_list', empty: 'no_survey_has_been_sent_yet' },
  } as const
  const texts = allTexts[type]
  return {
    waiting: `form-template-view.label.${texts.waiting}` as const,
    others: `form-template-view.label.${texts.others}` as const,
    empty: `form-view-answers.label.${texts.empty}` as const,
  }
}

const DAY = 24 * 60 * 60

/** Says that the user can't send another form: never again, or not until some days have passed. */
export function sentText({ oncePerUser, waitSecondsBeforeNextRunPerUser = 0 }: FormTemplate['config']) {
  if (oncePerUser || !waitSecondsBeforeNextRunPerUser) return t('form-template-view.label.form_already_sent')
  const days = new Intl.NumberFormat(ZvLanguageService.getLanguage(), {
    style: 'unit',
    unit: 'day',
    unitDisplay: 'long',
  })
  return t('form-template-view.label.form_sent_lately', { time: days.format(waitSecondsBeforeNextRunPerUser / DAY) })
}
