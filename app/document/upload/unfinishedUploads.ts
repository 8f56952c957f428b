import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import type { Id } from '@/shell/records'
import { openPages } from '@/shell/session/openPages'
import { watchSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { writtenWords } from '@/shell/session/writtenWords'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { FormDocumentRef } from '../data/DocumentMetadata'
import { MimeTypeService } from '../data/MimeTypeService'
import * as keptFiles from './keptFiles'
import * as latePhoto from './latePhoto'
import { showUnknownFailure } from './uploadFailures'

declare module '@/shell/events' {
  interface AppEvents {
    /** Nobody can bring a file that was on its way to a form. Its user has been told. */
    'form:file-lost': { formId: Id }
  }
}

/** Each file is noted by itself: other tabs of the browser have theirs. */
const KEY = 'unfinishedUpload/'

interface Note {
  filename?: string
  /** The tab that sends the file. */
  page?: string
  /** The question of a form to which a picture goes, and where the next run of the app finds that: on the device, or kept. */
  form?: FormDocumentRef
  uri?: string
  keptAs?: string
}

interface Upload {
  filename?: string
  form?: FormDocumentRef
  /** What can go on by itself: a file in memory, or the path of one on the device. */
  file?: Blob | string
}

let last = 0
/** The notes of this page whose files are on their way. */
const running = new Set<string>()

/**
 * Remembers that a file is on its way, until the returned function is called with what has gone wrong, if anything. One that
 * was left behind when the session ended by itself stays noted for the same user's next sign-in.
 */
export function note({ file, ...upload }: Upload) {
  if (!writtenWords.areKept()) return () => {}
  if (typeof file === 'string') return store({ ...upload, uri: file })
  return store({ ...upload, keptAs: upload.form && file instanceof File ? keptFiles.keep(file) : undefined })
}

function store(upload: Omit<Note, 'page'>) {
  const hasLeft = watchSession()
  const page = openPages.own()
  const key = `${KEY}${page ?? Date.now()}/${++last}`
  running.add(key)
  zvStorage.set(key, { ...upload, page } satisfies Note)
  return (error?: unknown) => {
    running.delete(key)
    if (hasLeft() || ServerErrorService.endsSession(error)) return
    zvStorage.set(key, undefined)
    if (upload.keptAs) void keptFiles.dropForgotten()
  }
}

function lose({ filename, form }: Note) {
  void showUnknownFailure(filename)
  if (form?.formId) appEvents.send('form:file-lost', { formId: form.formId })
}

/** Brings a picture to its form. It stays noted until it is noted there. */
async function goOn({ page: _page, ...upload }: Note) {
  const { filename = '', form, uri, keptAs } = upload
  const forgetNote = store(upload)
  const kept = keptAs && (await keptFiles.find(keptAs))
  const file = kept && new File([await kept.arrayBuffer()], filename, { type: kept.type }) // the kept one goes with its note
  if (uri || file) await latePhoto.bring({ form }, { fileInfo: MimeTypeService.lookupFileInfo(filename), uri, file })
  else lose(upload)
  forgetNote()
}

/** Goes on with photos, and tells of other files whose page or session has ended, or whose app was ended by the system. */
function tellLost() {
  if (!UserService.signedIn()) return // it is up to their owner
  for (const key of Object.keys(zvStorage.p).filter((name) => name.startsWith(KEY))) {
    const left = zvStorage.p[key] as Note
    const { page, form, uri, keptAs } = left
    if (running.has(key)) continue
    openPages.whenGone(page === openPages.own() ? undefined : page, () => {
      if (!(key in zvStorage.p)) return // it has arrived, or another tab has told
      zvStorage.set(key, undefined)
      if (form && (uri || keptAs)) void goOn(left)
      else lose(left)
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

/** Whether files of a form are still to come, also those that the last run has left. */
export const areFor = (formId: Id) =>
  Object.entries(zvStorage.p).some(
    ([key, note]) => key.startsWith(KEY) && (note as Note | undefined)?.form?.formId === formId,
  )

/** Resolves when a file that has found no server can be tried again, or its user has left. */
export const nextTry = () =>
  new Promise<void>((resolve) => {
    waiting.add(resolve)
    setTimeout(resolve, RETRY_AFTER)
  })

export function start() {
  ZvUpdateService.afterStartup('unfinished-uploads', tellLost)
  ZvUpdateService.onSignInAndSignOut('unfinished-uploads', tellLost, tryAgain)
  ZvUpdateService.onResumeOrOnline('unfinished-uploads', tryAgain)
}
