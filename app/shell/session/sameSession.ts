import { UserService } from './UserService'

/** An answer that comes after the user has left is worth nothing: it fails as a cancelled request does. */
export async function sameSession<T>(request: Promise<T>): Promise<T> {
  const session = UserService.getSession()
  const answer = await request
  if (session === UserService.getSession()) return answer
  throw Object.assign(new Error('The user has signed out meanwhile'), { status: -1 })
}
