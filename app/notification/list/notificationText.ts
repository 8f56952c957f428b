import { t, tHtml } from '@/shell/languages/texts'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { subjects } from '@/shell/subjects'
import { postNames } from './postNames'

const TEXTS = 'mynotifications.label.notification_description.'

const participation = (answer: string, text: string) => ({
  [`eventUpdatedFinalizedParticipationState${answer}`]: `new_participation_state_${text}_in_finalized_event`,
})

/** The text of each kind of news about a group; messages have three. */
const groupTexts: Record<string, string> = {
  memberNew: 'new_member',
  memberAdminNew: 'new_group_admin',
  eventNew: 'new_event',
  eventCanceled: 'new_canceled_event',
  eventUpdatedVote: 'new_updated_event_poll',
  eventUpdatedFinalized: 'new_updated_finalized_event',
  eventFinalized: 'new_finalized_event',
  eventUpdatedVotePoll: 'new_vote_in_event_poll',
  ...participation('Yes', 'yes'),
  ...participation('YesAdditionalPeople', 'yes_and_additional_people'),
  ...participation('YesAdditionalSinglePerson', 'yes_and_one_additional_person'),
  ...participation('Maybe', 'maybe'),
  ...participation('MaybeAdditionalPeople', 'maybe_and_additional_people'),
  ...participation('MaybeAdditionalSinglePerson', 'maybe_and_one_additional_person'),
  ...participation('No', 'no'),
  galleryDocumentNew: 'new_document',
  galleryDocumentUnread: 'new_document_reminder',
}

const formTexts: Record<string, string> = {
  templateFormAssignment: 'new_assignment',
  templateFormConfirm: 'new_confirm',
  templateFormCancel: 'new_cancel',
}

export const isAboutEvent = ({ type }: Pick<NotificationHistoryEntry, 'type'>) => type.startsWith('event')
/** The person who caused it, unless nobody is to be named. */
export function originatorOf(entry: NotificationHistoryEntry) {
  const { topType, type, originatorUserId } = entry
  if (topType === 'dispatch' || originatorUserId === 'unknown') return undefined
  return type === 'articlePublished' && !postNames.showsAuthor(entry) ? undefined : originatorUserId
}

function messageText(groupId: string) {
  const wrapper = GroupCacheService.getGroupWrapper(groupId)
  if (!wrapper?.group.rapid) return 'new_message_normal_group'
  const isOneToOne =
    GroupCacheService.getAllMemberUserIdsFlatted(wrapper.group).length === 2 &&
    !GroupCacheService.getAllMemberUserGroupIdsFlatted(wrapper.group).length
  return isOneToOne ? 'new_message_rapid_group_one_2_one' : 'new_message_rapid_group_one_2_many'
}

function groupTextName({ topId, type, id, originatorUserId }: NotificationHistoryEntry) {
  if (type === 'messageNew') return messageText(topId)
  // Whoever was invited comes with the own registration.
  return type === 'memberNew' && id === originatorUserId ? 'new_member_joined' : groupTexts[type]
}

function groupText(entry: NotificationHistoryEntry) {
  const { topId, id } = entry
  const name = groupTextName(entry)
  return (
    name &&
    tHtml(TEXTS + name, {
      groupName: GroupCacheService.getGroupWrapper(topId)?.displayName ?? '',
      ...(isAboutEvent(entry) && {
        eventName: subjects.event?.nameOf(topId, id) ?? t('mynotifications.label.does_not_exist_anymore'),
      }),
    })
  )
}

function postText(entry: NotificationHistoryEntry) {
  const published = originatorOf(entry) ? 'new_post_published_with_author' : 'new_post_published_without_author'
  const texts: Record<string, string> = {
    articlePublished: published,
    articleCommentNew: 'new_post_comment',
    articleReactionNew: 'new_post_like',
  }
  const name = texts[entry.type]
  const channelName = subjects.channel?.nameOf(entry.topId) ?? ''
  return name && tHtml(TEXTS + name, { articleName: postNames.nameOf(entry), channelName })
}

function formText(entry: NotificationHistoryEntry) {
  const template = subjects.form?.templateOf(entry.topId)
  if (!template) return `[${tHtml('common.label.deleted')}]`
  const name = formTexts[entry.type]
  const isAnonymous = entry.type === 'templateFormAssignment' && !originatorOf(entry)
  return (
    name && tHtml(`${TEXTS}${template.type}.${name}${isAnonymous ? '_anonymous' : ''}`, { formTitle: template.name })
  )
}

/** What has happened, as markup in which the names stay plain text. It follows the name of the person, if there is one. */
export function descriptionOf(entry: NotificationHistoryEntry): string {
  if (entry.topType === 'dispatch') return tHtml(`${TEXTS}new_dispatch_document`)
  const describe = { group: groupText, channel: postText, form: formText }[entry.topType]
  return describe?.(entry) ?? ''
}
