/*
 * Says which colours administrators can set, in which groups and in which order. It is plain data
 * without logic: the design controller takes its type of colour names from here, and works out
 * elsewhere which colour an empty setting really gets.
 */
import type { KeyUnder } from '@/shell/languages/texts'
import type { Part } from '@/tenant/inUse'
import type { DesignColor } from '@/tenant/TenantProperties'

/**
 * The source given here is only the name of a text. Changing it alters what the page says about an
 * empty colour, not the colour that is painted, which the controller gets from effectiveColor.
 */
interface ColorSetting {
  /**
   * The two main colours stand beside the design colours because they follow nothing: the
   * controller reads them straight from the painted record, and asks effectiveColor for the
   * others.
   */
  name: DesignColor | 'primaryColor' | 'secondaryColor'
  /** What an empty colour follows, by the name of its text. Colours without this must be set. */
  from?: 'default-color' | 'primaryColor' | 'secondaryColor'
  /** Where nothing else has the colour. */
  part?: Part
}

/** The organisation's colours as they stand on the page. */
export const colorGroups: { title: KeyUnder<'appconfiguration.label'>; colors: ColorSetting[] }[] = [
  {
    title: 'main-colors',
    colors: [
      { name: 'primaryColor' },
      { name: 'secondaryColor' },
      { name: 'primaryColorLight', from: 'default-color' },
      { name: 'secondaryColorLight', from: 'default-color' },
    ],
  },
  {
    title: 'side-menus-colors',
    colors: [
      { name: 'primaryColorMenu', from: 'primaryColor' },
      { name: 'secondaryColorMenu', from: 'secondaryColor' },
      { name: 'primaryColorMenuDark', from: 'primaryColor' },
      { name: 'secondaryColorMenuDark', from: 'secondaryColor' },
    ],
  },
  {
    title: 'header-colors',
    colors: [
      { name: 'topBarBackgroundColor', from: 'primaryColor' },
      { name: 'topBarButtonPrimaryColor', from: 'default-color' },
      { name: 'topBarButtonSecondaryColor', from: 'default-color' },
    ],
  },
  {
    title: 'notice-etc-colors',
    colors: [
      { name: 'noticeColor', from: 'default-color' },
      { name: 'warningColor', from: 'default-color' },
    ],
  },
  {
    title: 'typography',
    colors: [
      { name: 'titleColorDashboardArticle', from: 'secondaryColor', part: 'channels' },
      { name: 'externalLinkColor', from: 'default-color' },
    ],
  },
]
