/** Finds a record in a list that is loaded anew. Fails as the server does when somebody else has deleted it. */
export async function findNewest<T>(list: Promise<T[]>, isMeant: (item: T) => boolean): Promise<T> {
  const found = (await list).find(isMeant)
  if (found) return found
  throw Object.assign(new Error('The record has been deleted'), { status: 404 })
}
