import { BaseUrl } from '@/shell/config'
import { http } from '@/shell/http/http'
import type { ServerDocument } from '@/document/data/DocumentMetadata'

const get = async <T>(path: string) => (await http.get<T>(BaseUrl.content + path)).data

/** The content service's calls. */
export const ContentDataService = {
  /** Every document that the user can see, wherever it was posted. */
  loadAllUserDocuments: () => get<ServerDocument[]>('search/document'),
  /** Those that the user still has to open. */
  loadImportantUnreadDocuments: () => get<ServerDocument[]>('search/document/important/unread'),
}
