import { openPages } from '@/shell/session/openPages'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { showUnknownFailure } from './uploadFailures'

/** Each file is noted by itself: other tabs of the browser have theirs. */
const KEY = 'unfinishedUpload/'

interface Note {
  filename?: string
  /** The tab that sends the file. */
  page?: string
}

let last = 0

/** Remembers that a file is on its way, until the returned function is called. */
function note(filename?: string) {
  if (!writtenWords.areKept()) return () => {}
  const page = openPages.own()
  const key = `${KEY}${page ?? Date.now()}/${++last}`
  zvStorage.set(key, { filename, page } satisfies Note)
  return () => zvStorage.set(key, undefined)
}

/** Tells of files whose page was closed, or whose app was ended by the system: nobody else could. */
function tellLost() {
  for (const key of Object.keys(zvStorage.p).filter((name) => name.startsWith(KEY))) {
    const { filename, page } = zvStorage.p[key] as Note
    if (page && page === openPages.own()) continue
    openPages.whenGone(page, () => {
      if (!(key in zvStorage.p)) return // it has arrived, or another tab has told
      zvStorage.set(key, undefined)
      void showUnknownFailure(filename)
    })
  }
}

/** In milliseconds: not every line that is lost for a while tells when it is back. */
const RETRY_AFTER = 30_000
const waiting = new Set<() => void>()

function tryAgain() {
  for (const goOn of waiting) goOn()
  waiting.clear()
}

export const unfinishedUploads = {
  note,
  /** Resolves when a file that has found no server can be tried again, or its user has left. */
  nextTry: () =>
    new Promise<void>((resolve) => {
      waiting.add(resolve)
      setTimeout(resolve, RETRY_AFTER)
    }),
  start() {
    ZvUpdateService.afterStartup('unfinished-uploads', tellLost)
    ZvUpdateService.onSignInAndSignOut('unfinished-uploads', tellLost, tryAgain)
    ZvUpdateService.onResumeOrOnline('unfinished-uploads', tryAgain)
  },
}
