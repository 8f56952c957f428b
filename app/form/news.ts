/*
 * Describes to `createNews` how news of forms is worded, named, opened and loaded. In an entry
 * `topId` is the template and `id` the form, and most functions look the template up through
 * `pastForms` first. Where it isn't known, `names`, `open` and `notice` give nothing.
 */
import { NavigationService } from '@/navigation/NavigationService'
import { formIcons } from '@/notification/formIcons'
import type { FormBadgeKey, NotificationHistoryEntry } from '@/shell/Badge'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { createNews, type NewsText } from '@/shell/News'
import type { Id } from '@/shell/records'
import { FormCacheService } from './data/FormCacheService'
import { pastForms } from './data/pastForms'

/**
 * Called without its object from here on, so it mustn't rely on `this`.
 */
const { templateOf } = pastForms

/**
 * The ends of the keys for notices, which differ from those in `texts` below: `new_confirmation`
 * here, `new_confirm` there.
 */
const notices: Record<FormBadgeKey, KeyUnder<'in-app-notification.form'>> = {
  templateFormAssignment: 'new_assignment',
  templateFormConfirm: 'new_confirmation',
  templateFormCancel: 'new_cancellation',
}

/** Forms, campaigns and surveys have texts of their own. */
const textFor = ({ topId, id }: NotificationHistoryEntry, text: string) =>
  `${templateOf(topId, id)!.type}.${text}` as NewsText

/** Leads to the page of a template; who doesn't see that gets the form itself. */
async function open(templateId: Id) {
  if (FormCacheService.existsCachedForm(templateId)) return NavigationService.navigateToFormTemplate(templateId)
  // The assignments are read only after this has ended, so that a form assigned just now can be
  // found.
  await FormCacheService.refreshFormAssignmentsAnew()
  const waiting = FormCacheService.getFormAssignments().find(({ form }) => form.templateId === templateId)
  // Without a waiting form of this template there is nothing to show, and home is opened.
  return waiting ? FormCacheService.showForm(waiting.form.id) : NavigationService.navigateToHome()
}

/** What the user is to fill in, and what has become of the own forms. */
export const formNews = createNews<FormBadgeKey>({
  texts: {
    // For an unsigned entry of a campaign this gives `campaign.new_assignment_anonymous`.
    templateFormAssignment: (entry, isSigned) => textFor(entry, `new_assignment${isSigned ? '' : '_anonymous'}`),
    templateFormConfirm: (entry) => textFor(entry, 'new_confirm'),
    templateFormCancel: (entry) => textFor(entry, 'new_cancel'),
  },
  names({ topId, id }) {
    const template = templateOf(topId, id)
    return template && { formTitle: template.name }
  },
  isOff: ({ topId, id }) => pastForms.isOff(topId, id),
  // An unknown template gets the icon of a plain form, so there is one in any case.
  icon: ({ topId, id }) => formIcons[templateOf(topId, id)?.type ?? 'form'],
  open: ({ topId, id }) => templateOf(topId, id) && FormCacheService.showForm(id),
  load: (entries) =>
    pastForms.load(
      entries.filter(({ topType }) => topType === 'form').map(({ topId, id }) => ({ templateId: topId, formId: id })),
    ),
  push: 'templateFormPushEnabled',
  notice(key, templateId) {
    const template = templateOf(templateId)
    return (
      template && {
        text: t(`in-app-notification.${template.type}.${notices[key]}`, { formName: template.name }),
        // A notice comes with the template's id alone, so it opens by template, whereas an entry
        // above opens its very form.
        open: () => open(templateId),
      }
    )
  },
})
