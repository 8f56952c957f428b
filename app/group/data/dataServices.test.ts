// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, expect, it } from 'vitest'
import { transport } from '@/shell/http/transport'
import { UserService } from '@/shell/session/UserService'
import { GroupDataService } from './GroupDataService'
import { MessagesDataService } from './MessagesDataService'

const backend = useBackend(undefined, { plain: true }) // refuses what only the app knows
beforeAll(() => backend.signInHere('mara'))

/**
 * A function, so that each restriction gets lists of its own.
 */
const nobody = () => ({ userIds: [] as string[], userGroupIds: [] as string[] })

it('groups: the life of a group', async () => {
  const me = UserService.getUserId()!
  const options = {
    color: '2',
    messageCreateByOwnerOnly: false,
    groupInvitationByAnyUser: true,
    eventCreationByAnyUser: true,
  }
  const group = await GroupDataService.create({ name: 'Rowing', options, managed: false })
  // The request names no owner: whoever creates the group becomes it.
  expect(group).toMatchObject({ name: 'Rowing', options, ownerRestriction: { userIds: [me] } })
  expect((await GroupDataService.loadGroups()).map(({ id }) => id)).toContain(group.id)

  await GroupDataService.update(group.id, {
    name: 'Sailing',
    description: 'On Sundays',
    options: { ...options, color: '3' },
  })
  const members = await GroupDataService.updateRestrictions(group.id, {
    readerRestriction: { ...nobody(), userIds: ['u4'] },
    authorRestriction: nobody(),
  })
  // No owners were sent, and the old one is still there: a role that is left out stays as it was.
  expect(members).toMatchObject({ readerRestriction: { userIds: ['u4'] }, ownerRestriction: { userIds: [me] } })
  await GroupDataService.markGroupAsFavorite(group.id, true)
  // Loaded anew, since an answer to the change alone wouldn't show that name, colour and favourite
  // were kept.
  expect(await GroupDataService.load(group.id)).toMatchObject({
    name: 'Sailing',
    description: 'On Sundays',
    options: { color: '3' },
    favorite: true,
  })

  // The answer is about the signed-in user, not about u4: the owner is still in the group.
  expect(await GroupDataService.removeMember(group.id, 'u4')).toEqual({ currentUserInGroup: true })
  await GroupDataService.trashGroup(group.id)
  await expect(GroupDataService.load(group.id)).rejects.toMatchObject({ status: 404 })
})

it('a chat with one person opens though its first answer is lost', async () => {
  const { send } = transport
  // The request reaches the back end and the chat is made; only its answer is replaced by status
  // 0. After that the real transport is back, so later requests get their answers.
  transport.send = async (request) => {
    await send(request)
    transport.send = send
    return { status: 0, headers: {} }
  }
  const ownerRestriction = { userIds: ['u9'] }
  const chat = await GroupDataService.create({ rapid: true, name: '', ownerRestriction })
  // The same person is asked for again: an equal record shows that the first call gave the chat
  // that was already made, and that no second one came of it.
  expect(chat).toEqual(await GroupDataService.create({ rapid: true, name: '', ownerRestriction }))
})

it('groups: chats can be hidden and become groups; only administrators see managed groups', async () => {
  const chat = await GroupDataService.create({
    rapid: true,
    name: '',
    ownerRestriction: { userIds: ['u5', 'u6', 'u7'] },
  })
  await GroupDataService.hideGroup(chat.id)
  // Hiding takes the chat out of the list only: by its id it can still be converted and loaded
  // below.
  expect((await GroupDataService.loadGroups()).map(({ id }) => id)).not.toContain(chat.id)
  await GroupDataService.convertChatIntoGroup(chat.id, 'Crew', '4')
  expect(await GroupDataService.load(chat.id)).toMatchObject({ rapid: false, name: 'Crew', options: { color: '4' } })
  // The slash and the question mark would change the address if they weren't encoded.
  await expect(GroupDataService.confirmInvitation('a/b?')).rejects.toMatchObject({ status: 404 })
})

it('messages: pages around a message, the newest of each group, translation', async () => {
  const chat = await GroupDataService.create({ name: 'Kitchen' })
  // The cast lets two fields through that the type forbids, state and the addedDocuments of the
  // quote. This back end refuses them, so sending works only as long as create picks its fields.
  const say = (content: string, cmId: number) =>
    MessagesDataService.create(chat.id, {
      userId: UserService.getUserId()!,
      cmId,
      content,
      systemMessage: false,
      quote: { id: 'm1', userId: 'u1', content: 'Lunch?', messageType: 'TEXT', addedDocuments: ['only here'] },
      state: 'only here',
    } as never)
  const sent = []
  // The numbers begin at 0, so the first message goes out with zvMayRepeat false and the other
  // three with true.
  for (const [cmId, text] of ['one', 'two', 'three', 'four'].entries()) {
    sent.push(await say(`<p>${text}</p>`, cmId))
    await backend.cause('clock', { minutes: 1 }) // the pages go by the time
  }
  const [one, two, three, four] = sent.map(({ id }) => id)
  const { listNew, listOld, listNext, listSurround } = MessagesDataService
  // Pages come in no particular order, so both sides are sorted before they are compared.
  const idsOf = async (page: ReturnType<typeof listNew>) => (await page).messages.map(({ id }) => id).toSorted()
  const ids = (...expected: unknown[]) => expected.toSorted()

  expect(await idsOf(listNew(chat.id, 2))).toEqual(ids(three, four))
  // Five are asked for, but only two come after the given message, which isn't on the page itself.
  expect(await idsOf(listNew(chat.id, 5, two))).toEqual(ids(three, four))
  expect(await idsOf(listOld(chat.id, 5, two))).toEqual(ids(one))
  // The next one after two is three; a page counted from the newest would give four.
  expect(await idsOf(listNext(chat.id, 1, two))).toEqual(ids(three))
  // The size counts for either side: 1 gives three messages, with the one asked for in the middle.
  expect(await idsOf(listSurround(chat.id, 1, three))).toEqual(ids(two, three, four))

  const { content } = await MessagesDataService.translateMessage(chat.id, one!, 'fr')
  expect(content).toContain('fr')
  await MessagesDataService.deleteMessage(chat.id, four!)
  const { latest } = await MessagesDataService.listLatestMessagesForGroups()
  // With four deleted, the newest that is left moves up.
  expect(latest?.[chat.id]?.id).toBe(three)
})
