import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import type { VisibleUser } from '@/user/data/userDirectory'
import { UserCacheService } from '@/user/data/UserCacheService'
import type { EventRecord, EventWrapper, Participant, Participants, UserParticipation } from './Event'

/** Who comes, and who doesn't. `members` are those who can see the event. */
export function getParticipants(
  { event, usersWhoChangedParticipationList = [] }: EventWrapper,
  members: VisibleUser[],
): Participants {
  const myId = UserService.getUserId() ?? ''
  const answers = new Map<Id, UserParticipation>(event.otherUserParticipation?.map((answer) => [answer.userId, answer]))
  const participantOf = ({ userId, smallProfile }: Partial<VisibleUser> & { userId: Id }): Participant => {
    const isMe = userId === myId
    // Nobody waits for a colleague whose account is closed, or orders lunch for them.
    const isGone = smallProfile?.enabled === false && !event.archived
    return {
      additionalParticipants: 0,
      ...(isMe ? event.userParticipation : !isGone && answers.get(userId)),
      userId,
      smallProfile,
      hasChangedHisParticipation: !event.archived && !isMe && usersWhoChangedParticipationList.includes(userId),
    }
  }
  const me = members.find(({ userId }) => userId === myId) ?? { userId: myId }
  const all = [...members.filter(({ userId }) => userId !== myId), me].map(participantOf)
  const having = (answer: keyof Participants) =>
    all.filter(({ participationState }) => (participationState || 'NONE') === answer)
  return { JOIN: having('JOIN'), MAYBE: having('MAYBE'), DECLINE: having('DECLINE'), NONE: having('NONE') }
}

/** Those who answered a past event and aren't members any more: who was there stays so. */
export async function loadLeavers({ otherUserParticipation }: EventRecord, members: VisibleUser[]) {
  const memberIds = new Set(members.map(({ userId }) => userId))
  const leavers = otherUserParticipation.filter((answer) => answer.participationState && !memberIds.has(answer.userId))
  if (!leavers.length) return []
  const userIds = leavers.map(({ userId }) => userId)
  return UserCacheService.loadUserVisibility({ userIds, userGroupIds: [] }, undefined, undefined, {
    addDeletedPlaceholders: true,
  })
}

/** How many others they bring. */
export const countGuests = (participants: Participant[]) =>
  participants.reduce((sum, { additionalParticipants }) => sum + (additionalParticipants ?? 0), 0)

/** What somebody says along with an answer: the guests, who only count for those who may come, and a comment. */
export const detailsOf = ({ participationState, additionalParticipants, personalNote }: UserParticipation) =>
  [participationState !== 'DECLINE' && additionalParticipants && `+${additionalParticipants}`, personalNote]
    .filter(Boolean)
    .join(' · ')
