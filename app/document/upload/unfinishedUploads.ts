import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { openPages } from '@/shell/session/openPages'
import { watchSession } from '@/shell/session/sameSession'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { FormDocumentRef } from '../data/DocumentMetadata'
import { MimeTypeService } from '../data/MimeTypeService'
import { latePhoto } from './latePhoto'
import { showUnknownFailure } from './uploadFailures'

/** Each file is noted by itself: other tabs of the browser have theirs. */
const KEY = 'unfinishedUpload/'

interface Note {
  filename?: string
  /** The tab that sends the file. */
  page?: string
  /** A picture of a device, and the question of a form to which it goes: the next run of the app still finds both. */
  uri?: string
  form?: FormDocumentRef
}

let last = 0
/** The notes of this page whose files are on their way. */
const running = new Set<string>()

/**
 * Remembers that a file is on its way, until the returned function is called with what has gone wrong, if anything. One that
 * was left behind when the session ended by itself stays noted for the same user's next sign-in.
 */
function note(file: Omit<Note, 'page'>) {
  if (!writtenWords.areKept()) return () => {}
  const hasLeft = watchSession()
  const page = openPages.own()
  const key = `${KEY}${page ?? Date.now()}/${++last}`
  running.add(key)
  zvStorage.set(key, { ...file, page } satisfies Note)
  return (error?: unknown) => {
    running.delete(key)
    if (!hasLeft() && !ServerErrorService.endsSession(error)) zvStorage.set(key, undefined)
  }
}

/** Goes on with photos, and tells of other files whose page or session has ended, or whose app was ended by the system. */
function tellLost() {
  for (const key of Object.keys(zvStorage.p).filter((name) => name.startsWith(KEY))) {
    const { filename = '', page, uri, form } = zvStorage.p[key] as Note
    if (running.has(key)) continue
    openPages.whenGone(page === openPages.own() ? undefined : page, () => {
      if (!(key in zvStorage.p)) return // it has arrived, or another tab has told
      zvStorage.set(key, undefined)
      if (uri && form) void latePhoto.bring({ form }, { fileInfo: MimeTypeService.lookupFileInfo(filename), uri })
      else void showUnknownFailure(filename)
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
