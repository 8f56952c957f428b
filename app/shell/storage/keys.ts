export const TOKEN = 'auth_token'
/** Sessions of the same user in other organisations. */
export const SWITCH_TOKENS = 'switchTenantTokens'

/** Never stored in clear. */
export const SECRETS = new Set([TOKEN, SWITCH_TOKENS])

/**
 * Records that the server has too. They lie in the database, since local storage ends at 5 MB and browsers keep for weeks
 * what was deleted there, and make room when space runs out.
 */
const cacheKeys = [
  'currentUserWrapper',
  'userWrapperMap',
  'cachedGroupWrappers',
  'groupsMetaData',
  'cachedMessagesMap',
  'cachedGalleryMap',
  'galleryMetaData',
  'cachedEventsMap',
  'cachedArchivedEventsMap',
  'eventsMetaData',
  'contentMetaData',
  'newestArticleWrappers',
  'newestHighlightArticleWrappers',
  'cachedDocumentMap',
  'documentsMetaData',
  'dispatchMetaData',
  'formTemplateMetaData',
  'formAssignments',
  'calendarMetaData',
  'mapMetaData',
  'linkMetaData',
  'missingPictures',
] as const
export type CacheKey = (typeof cacheKeys)[number]
export const CACHES: ReadonlySet<string> = new Set(cacheKeys)

/** The largest of these, in the order of their names: only services need them that start after the first screen. */
export const LATE_CACHES = ['cachedArchivedEventsMap', 'cachedEventsMap', 'mapMetaData']

/** How the database's keys begin of files that wait with what a user has written, before the owner. */
export const WRITTEN_FILES = 'file/'

/** How the keys begin of messages that the server doesn't have yet. */
export const UNSENT_MESSAGES = 'unsentMessages/'

export const UNSENT_COMMENTS = 'unsentComments/'

export const UNSENT_POSTS = 'unsentPosts/'

/** Answers to events, and votes. */
export const UNSENT_ANSWERS = 'unsentAnswers/'

/** Steps of forms, whose words lie with the other written forms. */
export const UNSENT_FORMS = 'unsentForms/'

/** Stars and likes. */
export const UNSENT_MARKS = 'unsentMarks/'

/** How the keys begin of where somebody has stopped reading in a chat. */
export const READING_PLACES = 'readingPlaces/'

/** When the user has last seen something new, in any tab. */
export const NEWS_SEEN = 'newsSeen'

/** How the keys begin of what nobody could bring back, with what it is. */
export const LOSSES = {
  [UNSENT_MESSAGES]: 'messages',
  [UNSENT_COMMENTS]: 'comments',
  [UNSENT_POSTS]: 'posts',
  [UNSENT_ANSWERS]: 'answers',
  [UNSENT_FORMS]: 'forms',
  'newMessage/': 'drafts',
  'writtenForm/': 'changes',
  'unfinishedUpload/': 'files',
} as const

/** What a visitor writes, in the storage of this tab. */
export const VISITOR_FORM = 'zv.visitorForm'
export const REGISTRATION = 'zv.registration'

/** The signed-in user's language, which the start needs before the database has answered. */
export const USER_LANGUAGE = 'userLanguage'

/** The user has signed in at the company, whose own page ends that session too. */
export const COMPANY_ACCOUNT = 'companyAccount'

/** Where the photo goes that a user is taking. */
export const PHOTO_UNDER_WAY = 'photoUnderWay'

/** When the user was last here; missing from a sign-out that they chose until their next sign-in. */
export const LAST_HERE = 'lastHere'

/** As whom the same person has written in the organisations between which they change. */
export const OTHER_OWNERS = 'otherOwners'

/** How the keys begin of what a user has written, or left, and the server may not have yet. */
const WRITTEN = [
  LAST_HERE,
  OTHER_OWNERS,
  PHOTO_UNDER_WAY,
  UNSENT_MARKS,
  READING_PLACES,
  NEWS_SEEN,
  ...Object.keys(LOSSES),
]
export const isWritten = (key: string) => WRITTEN.some((beginning) => key.startsWith(beginning))

/** What stands before such a key where it is stored, followed by organisation and user. */
export const OWNED = 'written/'

/** Whether a stored name is of such words, or tells whose they are. Older versions have left the owner out. */
export const isOfWords = (name: string) => name.startsWith('written') || isWritten(name)
