import type { Multilingual } from '@/shell/records'
import type { ContentRecord } from '@/content/ContentRecord'

/** An address in the web that the organisation recommends. */
export interface QuickLink extends ContentRecord {
  /** By language. */
  urls: Multilingual
  /** Its icon, as a data address. */
  imageBase64: string
  /** The link opens inside the app. */
  embedded: boolean
  /* The devices on which the link shows; all when these three are absent. */
  iosOnly?: boolean
  androidOnly?: boolean
  webOnly?: boolean
  /** From 1. */
  position: number
}
/** The server gives the id, the cache the position. */
export type NewQuickLink = Omit<QuickLink, 'id' | 'position'>

/** A link that the user may see, with its texts in the user's language. */
export interface LinkWrapper {
  link: QuickLink
  linkDisplayName: string
  linkDisplayUrl: string
}
