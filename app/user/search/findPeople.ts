import { reportFailure } from '@/ui/modal/reportFailure'
import { UserSearchService, type FoundUsers } from './UserSearchService'

export const nobody: FoundUsers = { allUsersFromServer: [], fullCount: 0, moreHitsAvailable: false }

/** The people whose names begin with a text: the server's hits, with or without its answer also those whom the app holds. */
export async function findPeople(text: string): Promise<FoundUsers> {
  const answer = await UserSearchService.serverBasicSearch(text).catch((error: unknown) => {
    reportFailure(error, 'UserSearchController: Error searching for users')
    return nobody
  })
  const held = UserSearchService.findUsersInOwnGroups(text)
  return { ...answer, allUsersFromServer: UserSearchService.mergeSearchResult(held, answer.allUsersFromServer) }
}
