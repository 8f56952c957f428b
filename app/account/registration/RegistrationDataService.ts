import { BaseUrl } from '@/shell/config'
import { get, post } from '@/shell/http/answers'
import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { sendOnce } from '@/shell/http/sendNew'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { UserDataService } from '@/user/data/UserDataService'
import type { InviteeEntry, RegistrationDetails, RegistrationRequest, TwoFactorValue } from './records'

const url = (path: string) => BaseUrl.registration + path
const confirmation = (id: Id, path = '') => url(`confirmation/${encodeURIComponent(id)}${path}`)

/** The server sends a code to the address or number. A 409 tells that it is taken. */
function createRegistration(
  username: string | undefined,
  mobilePhoneNumber: string | undefined,
  language: string,
  registrationId?: Id,
) {
  const request: RegistrationRequest = { username, mobilePhoneNumber, registrationId, language }
  return http.post(BaseUrl.registration.slice(0, -1), request)
}

/**
 * 404: there is no such code, or with the detail "isReplaced" a new one was sent; 409: it was used already; 401: the
 * second factor is wrong.
 */
async function confirmCode(code: string, twoFactorValue?: TwoFactorValue) {
  const request = { code, multiFactorAuth: [twoFactorValue ?? null] }
  return post<RegistrationDetails>(url('confirmation/code'), request, { zvMayRepeat: true })
}

const getInvitationCode = async (userId: Id) =>
  get<{ code: string }>(url(`confirmation/code/user/${encodeURIComponent(userId)}`))

const MOST_NAMESAKES = 20

function nobodyIfNotFound(error: unknown): User[] {
  if (ServerErrorService.notFound(error)) return []
  throw error
}

/** The registration service's calls. */
export const RegistrationDataService = {
  createRegistration,
  confirmCode,
  /** A 409 names the profile field whose value somebody else has: the detail "customFieldId". */
  updateRegistration: (id: Id, details: RegistrationDetails) => http.put(confirmation(id), details),
  imageUploadUrl: (id: Id) => confirmation(id, '/image'),
  /** The answer signs the new user in. The detail "password" tells what is wrong with it: "TOO_COMMON" or "TOO_WEAK". */
  updateRegistrationPassword: (id: Id, password: string) =>
    http.post(confirmation(id, '/password'), { password }, { zvMayRepeat: true }),

  getInvitationCode,
  createAppInvitation(entry: InviteeEntry) {
    const { cmId, username, mobilePhoneNumber, firstname, lastname } = entry
    /** Others can have the same name: only without an address does it tell who was invited. */
    const invited = async () => {
      const { findUserByEmailAddress, findUserByMobilePhoneNumber, searchAdvancedForUsers } = UserDataService
      if (!username && !mobilePhoneNumber)
        return (await searchAdvancedForUsers(MOST_NAMESAKES, { firstname, lastname })).users
      const found = username ? findUserByEmailAddress(username) : findUserByMobilePhoneNumber(mobilePhoneNumber!)
      return found.then((user) => [user], nobodyIfNotFound)
    }
    return sendOnce({ cmId, username, firstname, lastname }, invited, async (made) =>
      made
        ? { userId: made.id, ...(await getInvitationCode(made.id)) }
        : post<{ userId: Id; code: string }>(url('appinvitation'), entry),
    )
  },
  /** A 409 tells that this user can't be reminded any more. */
  sendAppInvitationReminder: (userId: Id, username?: string) =>
    http.put(url('appinvitation/reminder'), { userId, username }, { zvSetsOff: true }),
}
