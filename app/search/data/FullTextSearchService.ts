import type { Article, Comment } from '@/channel/data/Channel'
import type { ServerDocument } from '@/document/data/DocumentMetadata'
import type { EventRecord } from '@/event/data/Event'
import type { FormInstance, MultipleIdValue } from '@/form/data/Form'
import type { ChatMessage } from '@/group/Group'
import { BaseUrl } from '@/shell/config'
import { get } from '@/shell/http/answers'
import type { Id } from '@/shell/records'

/** A campaign or survey: the user's own form while it waits or where they don't see its template, else what was sent to many. */
export type FoundSending = FormInstance | MultipleIdValue

/** What contains a text, the newest first and at most 30 of each kind. Kinds without hits are left out. */
export interface FullTextSearchResult {
  messages?: (ChatMessage & { groupId: Id })[]
  articles?: Article[]
  /** Each with the post that it belongs to. */
  comments?: Comment[]
  documents?: { entry: ServerDocument }[]
  events?: EventRecord[]
  forms?: FormInstance[]
  campaigns?: FoundSending[]
  surveys?: FoundSending[]
}

/** Finds what was written anywhere, as far as the user may read it. */
export const FullTextSearchService = {
  fullTextSearch: async (text: string) =>
    get<FullTextSearchResult>(`${BaseUrl.content}search?text=${encodeURIComponent(text)}`),
}
