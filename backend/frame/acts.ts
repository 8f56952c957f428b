import type { Id } from '@/shell/records'
import { ownFollowers } from './tenant'

/** What the statistics count when it is done, by its name there. It has happened, also when it is deleted later. */
export type Act =
  | 'textSentCount'
  | 'voiceSentCount'
  | 'docSentCount'
  | 'imageSentCount'
  | 'fixPublishedCount'
  | 'pollPublishedCount'
  | 'privateCreatedCount'
  | 'rapidCreatedCount'
  | 'articlePublishedCount'
  | 'readCount'
  | 'commentCount'
  | 'invitedCount'
  | 'confirmedCount'

const acts = ownFollowers<[by: Id | undefined, act?: Act]>()
export const onAct = acts.add
/** To be called when somebody does something; nobody is named for what happens by itself, as at a set time. */
export const noteAct = acts.tell
