/*
 * Turns a table of Material Design drawings into CSS variables, each holding a complete SVG image
 * as a data URL. For each name in the table a colour is chosen, first from the exceptions and then
 * by the name's ending and beginning, and is written into the image together with the path. As the
 * colour is part of the image, style rules can't recolour it afterwards: new colours need a new
 * call of `iconImages`. The result is only returned, so setting the variables on an element is up
 * to the caller.
 */
import {
  mdiAccountGroupOutline,
  mdiAccountMultipleOutline,
  mdiAccountPlusOutline,
  mdiAlarm,
  mdiAlarmOff,
  mdiAlertCircleOutline,
  mdiArrowDown,
  mdiArrowLeft,
  mdiArrowUp,
  mdiBullhornOutline,
  mdiCalendarAccountOutline,
  mdiCalendarOutline,
  mdiCalendarPlusOutline,
  mdiCameraOutline,
  mdiCardAccountDetailsOutline,
  mdiChatOutline,
  mdiChevronLeft,
  mdiChevronRight,
  mdiClipboardTextOutline,
  mdiCogOutline,
  mdiContentCopy,
  mdiContentSaveOutline,
  mdiDotsHorizontal,
  mdiDragHorizontalVariant,
  mdiEarth,
  mdiEmailOutline,
  mdiEyeOutline,
  mdiFileDocumentOutline,
  mdiFileMultipleOutline,
  mdiFilterVariant,
  mdiFormSelect,
  mdiForumOutline,
  mdiHomeOutline,
  mdiImageOutline,
  mdiInboxArrowDownOutline,
  mdiInboxArrowUpOutline,
  mdiLinkVariant,
  mdiLogin,
  mdiMagnify,
  mdiMapMarkerOutline,
  mdiMenuDown,
  mdiNewspaperVariantOutline,
  mdiPencilOutline,
  mdiPinOutline,
  mdiPlus,
  mdiPoll,
  mdiPostOutline,
  mdiPrinterOutline,
  mdiShareVariantOutline,
  mdiShieldAccountOutline,
  mdiStarCircleOutline,
  mdiStarOutline,
  mdiTextBoxOutline,
  mdiTrayArrowDown,
  mdiUndoVariant,
} from '@quasar/extras/mdi-v7'

/** Each drawing with the style variables that show it. The end of a name picks the colour. */
const ICONS: [drawing: string, names: string][] = [
  [mdiAlarm, 'zvAlarmSmall'],
  [mdiAlarmOff, 'zvAlarmSmallInactive'],
  [mdiPinOutline, 'zvPinSmall-p zvPinSmall-s'],
  [mdiEarth, 'zvGlobeSmall-p zvGlobeSmall-s'],
  [mdiContentCopy, 'zvCopySmall-p'],
  [mdiPrinterOutline, 'zvPrintSmall-p'],
  [mdiShareVariantOutline, 'zvShareSmall-p'],
  [mdiFilterVariant, 'filter-p filter-s'],
  [mdiChevronRight, 'chevronRight-s chevronRight-p'],
  [mdiChevronLeft, 'chevronLeft-p chevronLeft-s'],
  [mdiEyeOutline, 'eye-p eye-w eye-s'],
  [mdiTrayArrowDown, 'downloadSmall-p downloadSmall-s'],
  [mdiFileDocumentOutline, 'document-p document-s'],
  [mdiFormSelect, 'formular-p formular-s'],
  [mdiBullhornOutline, 'mCampaign-p mCampaign-s campaign-p campaign-s campaign-tb-p campaign-tb-s'],
  [mdiStarOutline, 'mFavorites-p mFavorites-s favorites-p favorites-s'],
  [mdiNewspaperVariantOutline, 'mChannels-p mChannels-s channels-p channels-s'],
  [mdiAccountGroupOutline, 'mGroups-p mGroups-s groups-p groups-s'],
  [mdiAccountMultipleOutline, 'members-p members-s'],
  [mdiChatOutline, 'mChats-p mChats-s mChats-w mChats-b chats-p chats-s chats-w'],
  [mdiForumOutline, 'mTalk-p mTalk-s mTalk-w mTalk-b talk-p talk-s'],
  [mdiEmailOutline, 'mUnread-p mUnread-s unread-p unread-s'],
  [mdiFileDocumentOutline, 'mFile-p mFile-s mFile-w mFile-b file-p file-s'],
  [mdiFileMultipleOutline, 'mFiles-p mFiles-s files-p files-s'],
  [mdiClipboardTextOutline, 'mForm-p mForm-s form-p form-s form-tb-p form-tb-s'],
  [mdiPoll, 'mSurvey-p mSurvey-s survey-p survey-s survey-tb-p survey-tb-s'],
  [mdiCalendarOutline, 'mEvents-p mEvents-s mEvents-w events-p events-s events-w events-tb-p events-tb-s'],
  [mdiCalendarPlusOutline, 'addEvent-w addEvent-p addEvent-s'],
  [mdiMapMarkerOutline, 'mMap-p mMap-s map-p map-s map-w map-tb-p map-tb-s'],
  [mdiLinkVariant, 'mLinks-p mLinks-s links-p links-s'],
  [mdiCardAccountDetailsOutline, 'mContacts-p mContacts-s contacts-p contacts-s contacts-tb-p contacts-tb-s'],
  [mdiShieldAccountOutline, 'mAdmin-p mAdmin-s'],
  [mdiTextBoxOutline, 'mNews-p mNews-s news-p news-tb-p news-tb-s news-s mNews-w mNews-b'],
  [mdiDotsHorizontal, 'mMoreSmall-p mMoreSmall-s moreSmall-p moreSmall-s'],
  [mdiMagnify, 'search-p search-s'],
  [mdiMagnify, 'searchInput-p searchInput-s'],
  [mdiContentSaveOutline, 'mSaveSmall-p mSaveSmall-s'],
  [mdiMenuDown, 'inputSelectArrow-p inputSelectArrow-s'],
  [mdiArrowLeft, 'arrowLeftSmall-p arrowLeftSmall-s'],
  [mdiArrowDown, 'sort_desc sort_desc-p'],
  [mdiArrowUp, 'sort_asc'],
  [mdiAccountPlusOutline, 'addMember-w addMember-s'],
  [mdiPlus, 'plus-w plus-p plus-s'],
  [mdiDragHorizontalVariant, 'sortable-s'],
  [mdiStarCircleOutline, 'heroSmall-p heroSmall-s heroSmall-w'],
  [mdiStarCircleOutline, 'mHero-p mHero-s hero-tb-p hero-tb-s'],
  [mdiHomeOutline, 'home-p home-s'],
  [mdiPostOutline, 'post-p post-s post-w'],
  [mdiUndoVariant, 'zvRevertSmall-p zvRevertSmall-s zvRevertSmall-w'],
  [mdiCameraOutline, 'camera-b camera-w'],
  [mdiInboxArrowDownOutline, 'mFileInbox-p mFileInbox-s mFileInbox-w mFileInbox-tb-p mFileInbox-tb-s'],
  [mdiInboxArrowUpOutline, 'mFileOutbox-p mFileOutbox-s fileOutbox-w fileOutbox-tb-p fileOutbox-tb-s'],
  [mdiCalendarAccountOutline, 'mMyEvents-p mMyEvents-s myEvents-w myEvents-tb-p myEvents-tb-s'],
  [mdiImageOutline, 'picture-p picture-s'],
  [mdiAlertCircleOutline, 'important-p important-s'],
  [mdiAccountMultipleOutline, 'persons-b persons-w'],
  [mdiLogin, 'login-w login-s'],
  [mdiPencilOutline, 'edit-p edit-w'],
  [mdiCogOutline, 'settings'],
]

/**
 * Each colour has to be given, since `image` calls `replace` on it and would throw on an undefined
 * one.
 */
export interface IconColors {
  primary: string
  secondary: string
  menuPrimary: string
  menuSecondary: string
  /**
   * This colour and the light one below are reached only through `EXCEPTIONS`; no ending of a name
   * leads to them.
   */
  warning: string
  warningLight: string
  topBarPrimary: string
  topBarSecondary: string
}

/**
 * Looked up by the whole name before any rule applies. `mAdmin-s` would otherwise get the menu's
 * secondary colour, and `home-p`, which lacks the `m` of menu icons, the general primary one.
 * Names without an ending are here too, as the rules would make them all secondary. `sort_desc-p`
 * isn't covered by the entry `sort_desc` and gets its colour from its ending.
 */
const EXCEPTIONS: Record<string, keyof IconColors> = {
  'mAdmin-p': 'primary',
  'mAdmin-s': 'warning',
  'home-p': 'menuPrimary',
  'home-s': 'menuSecondary',
  'sortable-s': 'warningLight',
  'zvRevertSmall-s': 'warning',
  settings: 'topBarPrimary',
  sort_desc: 'secondary',
  sort_asc: 'secondary',
  zvAlarmSmall: 'primary',
  zvAlarmSmallInactive: 'secondary',
}

/**
 * The first match decides, so the order counts. `campaign-tb-p` also ends in `-p` and would get
 * the general primary colour if that test came before the one for `-tb-p`. The endings `-w` and
 * `-b` give fixed colours that don't depend on the organisation.
 */
function colorOf(name: string, colors: IconColors) {
  const exception = EXCEPTIONS[name]
  if (exception) return colors[exception]
  if (name.endsWith('-w')) return 'white'
  if (name.endsWith('-b')) return '#121921'
  if (name.endsWith('-tb-p')) return colors.topBarPrimary
  if (name.endsWith('-tb-s')) return colors.topBarSecondary
  // Menu icons begin with a small `m` and a capital: `mChats-p` is one, while `members-p` and
  // `map-p` are not. The top bar endings have been dealt with by now, so `mFileInbox-tb-p` keeps
  // the top bar's colour in spite of its beginning.
  const inMenu = /^m[A-Z]/.test(name)
  if (name.endsWith('-p')) return inMenu ? colors.menuPrimary : colors.primary
  // Takes the names in `-s`, and also any name whose ending is unknown: a new one without an
  // ending turns out secondary unless it gets an entry in `EXCEPTIONS`.
  return inMenu ? colors.menuSecondary : colors.secondary
}

/**
 * The drawing goes into the path unchanged, so it must be bare path data made for a grid of 24 by
 * 24, as the view box says.
 */
function image(drawing: string, color: string) {
  // A bare `#` would start the fragment of the URL and cut the image off there. `#121921` becomes
  // `%23121921`, while `white` stays as it is.
  const fill = color.replace('#', '%23')
  // The SVG uses single quotes because the CSS `url` around it is in double quotes, and its angle
  // brackets are percent-encoded for the data URL.
  return `url("data:image/svg+xml, %3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24'%3E%3Cpath fill='${fill}' d='${drawing}'/%3E%3C/svg%3E%0A")`
}

/** The app's icons as style variables ("--chats-p"), drawn in the organisation's colours. */
export function iconImages(colors: IconColors): Record<string, string> {
  const variables: Record<string, string> = {}
  for (const [drawing, names] of ICONS) {
    // Names must be parted by exactly one space, since a double one would add a variable called
    // just `--`. If a name stood in two rows, the later drawing would replace the earlier one.
    for (const name of names.split(' ')) variables[`--${name}`] = image(drawing, colorOf(name, colors))
  }
  return variables
}
