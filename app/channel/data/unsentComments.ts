import { reactive, toRaw } from 'vue'
import { messageDrafts } from '@/chat/composer/messageDrafts'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import type { Id, Iso } from '@/shell/records'
import { openPages } from '@/shell/session/openPages'
import { UNSENT_COMMENTS as KEY } from '@/shell/storage/keys'
import { isListOf } from '@/shell/storage/storedState'
import { zvStorage } from '@/shell/storage/zvStorage'

/** A comment that waits for its files, or for its turn. */
export interface UnsentComment {
  channelId: Id
  articleId: Id
  text: string
  files: DocumentMetadata[]
  /** By its number the server knows it again when it is sent a second time. */
  cmId: string
  createdAt: Iso
  hasFailed?: boolean
  /** It has found no server, and goes out when there is one again. */
  isCutOff?: boolean
  /** The session has ended when it was sent; after the sign-in it goes out once more. */
  hasEndedSession?: boolean
  /** The tab that sends it; another one takes it over when that is closed. */
  page?: string
}

const unsent = reactive<UnsentComment[]>([])

const keyOf = ({ cmId }: UnsentComment) => KEY + cmId
const find = ({ cmId }: UnsentComment) => unsent.find((comment) => comment.cmId === cmId)
const store = (comment: UnsentComment) => zvStorage.set(keyOf(comment), toRaw(comment))

function add(comment: UnsentComment) {
  unsent.push({ ...comment, page: openPages.own() })
  store(unsent.at(-1)!)
}

/** Nobody needs to send it any more. It stays in sight until the app is closed, unless it is gone. */
const forget = (comment: UnsentComment) => zvStorage.set(keyOf(comment), undefined)

function remove(comment: UnsentComment) {
  unsent.splice(0, Infinity, ...unsent.filter(({ cmId }) => cmId !== comment.cmId))
  forget(comment)
}

/** Notes what has become of a comment, also when its session has ended meanwhile. */
function change(comment: UnsentComment, state: Partial<UnsentComment>) {
  const changed = Object.assign(find(comment) ?? comment, state)
  if (keyOf(comment) in zvStorage.p) store(changed) // else it was deleted, or its writer has left
}

const isWhole = (comment: UnsentComment) => Boolean(comment.cmId && comment.articleId && Array.isArray(comment.files))

/** Takes a stored comment over once the tab that sends it is closed, or at once when that was an earlier run of this one. */
function follow(key: string, found: () => void) {
  const stored = zvStorage.p[key] as UnsentComment | undefined
  if (!stored) return
  if (!isListOf([stored], isWhole)) return zvStorage.set(key, undefined)
  const take = () => {
    const left = zvStorage.p[key] as UnsentComment | undefined
    if (!left || find(left)) return
    add(left)
    found()
  }
  if (stored.page === openPages.own()) take()
  else openPages.whenGone(stored.page, take)
}

/** Brings back what an earlier run or session has left. `found` is called for each, also when another tab leaves it later. */
function restore(found: () => void) {
  unsent.splice(0)
  for (const key of Object.keys(zvStorage.p)) if (key.startsWith(KEY)) follow(key, found)
  zvStorage.onWrittenElsewhere(KEY, (rest) => openPages.own() && follow(KEY + rest, found))
}

/** What the user has said about posts and the server doesn't have yet. */
export const unsentComments = {
  add,
  remove,
  forget,
  change,
  has: (comment: UnsentComment) => Boolean(find(comment)),
  restore,
  all: () => unsent,
  /** In the order in which they were written. */
  of: (articleId: Id) =>
    unsent
      .filter((comment) => comment.articleId === articleId)
      .toSorted((a, b) => a.createdAt.localeCompare(b.createdAt)),
  /** Nobody may see those of the last user. */
  clear: () => void unsent.splice(0),
}

/** Whether somebody has written under a post what the server doesn't have: it stays in sight, so that it can be copied. */
export const isCommentWritten = (articleId: Id) =>
  messageDrafts.isWritten(articleId) || unsentComments.of(articleId).length > 0
