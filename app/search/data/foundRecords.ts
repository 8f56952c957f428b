/*
 * Turns the answer of a full text search into one list for each kind of hit; a kind that the
 * answer lacks becomes an empty list. Messages, events and documents are filtered before they are
 * wrapped, so what is dropped isn't handed to a cache service. Forms, campaigns and surveys are
 * wrapped first, because the test that drops some of them reads the wrapper. That test also asks
 * for a cached template, so the same answer can give more or fewer entries depending on what is
 * cached by then.
 */
import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import type { Comment } from '@/channel/data/Channel'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { isOfPartInUse } from '@/document/data/documentLookup'
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import type { EventRecord, EventWrapper } from '@/event/data/Event'
import { EventCacheService } from '@/event/data/EventCacheService'
import { comingFirst } from '@/event/data/eventOrder'
import type { FormWrapper, MultipleIdValueWrapper } from '@/form/data/Form'
import { FormCacheService } from '@/form/data/FormCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { FoundSending, FullTextSearchResult } from './FullTextSearchService'

/** A form, or a campaign or survey: one of the two is there. */
export interface FoundForm {
  /**
   * Comes from the record itself beside a formWrapper, else from its refId.
   */
  id: string
  templateId: string
  formWrapper?: FormWrapper
  multipleIdValueWrapper?: MultipleIdValueWrapper
}

/** The hits of each kind, as the lists of their subjects take them. */
export interface FoundRecords {
  messages: NonNullable<FullTextSearchResult['messages']>
  articles: ArticleWrapper[]
  'article-comments': Comment[]
  documents: DocumentMetadata[]
  /**
   * Ordered anew by comingFirst; the other lists keep the order of the answer.
   */
  events: EventWrapper[]
  forms: FoundForm[]
  campaigns: FoundForm[]
  surveys: FoundForm[]
}

function checkChannel(comment: Comment) {
  // The defaults let a comment without channelArticleInfo pass: destructuring undefined would
  // throw and take the hits of all kinds with it.
  const { channelId = '' } = comment.channelArticleInfo ?? {}
  if (!ChannelCacheService.getChannelWrapper(channelId))
    zvRemoteLogger.error(
      `FullTextSearchController: Channel with id ${channelId} in search result but channel is not cached.`,
    )
  // Returned unchanged even after the error was logged, so a missing channel doesn't shorten the
  // list.
  return comment
}

/** An event that is held keeps its one object. */
const eventOf = (record: EventRecord) =>
  EventCacheService.getEventWrapper(record.groupId, record.id) ?? EventCacheService.initEventComplete(record)

function formOf(record: FoundSending): FoundForm {
  const { templateId } = record
  // The presence of the key decides, not its value: a record with empty histories still gets a
  // formWrapper.
  return 'histories' in record
    ? { id: record.id, templateId, formWrapper: FormCacheService.initForm(record, true) }
    : { id: record.refId.id, templateId, multipleIdValueWrapper: FormCacheService.initMultipleIdValue(record) }
}

/** People needn't see the template of what waits for them, nor of a campaign or survey that went to them. */
const canBeOpened = ({ templateId, formWrapper }: FoundForm) =>
  (formWrapper && (formWrapper.form.assignedToMe || formWrapper.form.config.multiple)) ||
  FormCacheService.getCachedFormTemplateWrapper(templateId)

/** Prepares an answer for the lists. */
export const foundRecords = (result: FullTextSearchResult): FoundRecords => ({
  messages: (result.messages ?? []).filter(({ groupId }) => !GroupCacheService.isOff(groupId)),
  articles: (result.articles ?? []).map(ChannelCacheService.initInternalArticle),
  'article-comments': (result.comments ?? []).map(checkChannel),
  documents: (result.documents ?? [])
    .filter(({ entry }) => isOfPartInUse(entry))
    .map(({ entry }) => ZvDocumentCacheService.enrichDocumentData(entry, true)),
  events: comingFirst((result.events ?? []).filter(({ groupId }) => !GroupCacheService.isOff(groupId)).map(eventOf)),
  forms: (result.forms ?? []).map(formOf).filter(canBeOpened),
  campaigns: (result.campaigns ?? []).map(formOf).filter(canBeOpened),
  surveys: (result.surveys ?? []).map(formOf).filter(canBeOpened),
})
