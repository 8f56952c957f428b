import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { AuthDataService } from '@/shell/session/AuthDataService'

type Address = [username?: string, mobilePhoneNumber?: string]

/** Who had the last code sent from this page: where a code leads, no phone number is named. */
let askedFor: Address = []
export const noteCodeSent = (...address: Address) => void (askedFor = address)

/** Waits for a new password to be saved, which signs its owner in. When only the answer was lost, the password does. */
export async function saveNewPassword(saving: Promise<unknown>, password: string, username?: string) {
  await saving.catch(async (error: unknown) => {
    const [name, phone] = username ? [username] : askedFor
    // The second try of a request whose answer was lost finds the code used.
    const canBeSaved = ServerErrorService.unanswered(error) || ServerErrorService.conflict(error)
    if (!canBeSaved || !(name || phone)) throw error
    await AuthDataService.signIn(name, phone, password, true).catch(() => Promise.reject(error))
  })
}
