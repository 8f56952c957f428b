import { UserService } from './UserService'

/**
 * For work that goes on after a wait: `const isOver = watchSession()`, and later `isOver()` is true when the user has left
 * meanwhile, so that nothing of it may reach the next one.
 */
export function watchSession() {
  const session = UserService.getSession()
  return () => session !== UserService.getSession()
}

/** An answer that comes after the user has left is worth nothing: it fails as a cancelled request does. */
export async function sameSession<T>(request: Promise<T>): Promise<T> {
  const isOver = watchSession()
  const answer = await request
  if (!isOver()) return answer
  throw Object.assign(new Error('The user has signed out meanwhile'), { status: -1 })
}
