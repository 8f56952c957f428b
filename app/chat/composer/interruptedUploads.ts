import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

type Owner = ReturnType<typeof writtenWords.owner>

/** What goes on with the files that were on their way, or about to be, when a session ended by itself. */
let waiting: { owner: Owner; goOn: () => void }[] = []

/** Goes on with the files of the present user. In another organisation the same draft belongs to another group. */
function goOnAll() {
  const present = writtenWords.owner()
  const mine = waiting.filter(({ owner }) => owner === present)
  waiting = waiting.filter(({ owner }) => owner !== present)
  for (const { goOn } of mine) goOn()
}

/** Whoever has chosen to leave takes their files along. */
const forgetUnlessKept = () => void (writtenWords.areKept() || (waiting = []))

/** What the user has said about a file; nothing when the question was still open. */
export function detailsOf(record: DocumentMetadata) {
  const { contentSize, filename, filenameWithoutExtension, comment, important, dueDate, reminders } = record
  if (contentSize === undefined) return undefined
  return { filename, filenameWithoutExtension, comment, important, dueDate, reminders }
}

/** Files that nobody has stored yet: they are held in memory until their user is back. */
export const interruptedUploads = {
  start: () => ZvUpdateService.onSignInAndSignOut('interrupted-uploads', goOnAll, forgetUnlessKept),
  /** `isBack`: the next session may have begun already. */
  add(owner: Owner, goOn: () => void, isBack: boolean) {
    if (!writtenWords.areKept()) return
    waiting.push({ owner, goOn })
    if (isBack && UserService.signedIn()) goOnAll()
  },
}
