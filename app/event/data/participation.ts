import type { Id } from '@/shell/records'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { EventWrapper, Participant, ParticipationInfos, UserParticipation } from './Event'

/** Who comes, who doesn't, and how many they are; nothing for a poll. `members` are those who can see the event. */
export function getParticipationInfos(
  { event, usersWhoChangedParticipationList = [] }: EventWrapper,
  members: VisibleUser[],
): ParticipationInfos | undefined {
  if (event.state === 'VOTE') return undefined
  const myId = UserService.getUserId() ?? ''
  const answers = new Map<Id, UserParticipation>(event.otherUserParticipation?.map((answer) => [answer.userId, answer]))
  const participantOf = ({ userId, smallProfile }: Partial<VisibleUser> & { userId: Id }): Participant => ({
    additionalParticipants: 0,
    ...(userId === myId ? event.userParticipation : answers.get(userId)),
    userId,
    smallProfile,
    hasChangedHisParticipation: userId !== myId && usersWhoChangedParticipationList.includes(userId),
  })
  const mine = participantOf(members.find(({ userId }) => userId === myId) ?? { userId: myId })
  const lists = divide([...members.filter(({ userId }) => userId !== myId).map(participantOf), mine])
  return {
    participationLists: lists,
    participationStatistics: {
      participantsJoinCount: lists.participantsJoin.length,
      sumAdditionalJoin: sumAdditional(lists.participantsJoin),
      sumAdditionalMaybe: sumAdditional(lists.participantsMaybe),
    },
  }
}

const sumAdditional = (participants: Participant[]) =>
  participants.reduce((sum, { additionalParticipants }) => sum + (additionalParticipants ?? 0), 0)

function divide(participants: Participant[]): ParticipationInfos['participationLists'] {
  const by: Record<string, Participant[] | undefined> = { JOIN: [], DECLINE: [], MAYBE: [], '': [] }
  for (const participant of participants) {
    const { participationState = '', userId } = participant
    const list = by[participationState ?? '']
    if (list) list.push(participant)
    else zvRemoteLogger.error(`EventService: Unknown participationState ${participationState}, userId ${userId}`)
  }
  return {
    participantsJoin: by.JOIN!,
    participantsDecline: by.DECLINE!,
    participantsMaybe: by.MAYBE!,
    participantsNoResponse: by['']!,
  }
}
