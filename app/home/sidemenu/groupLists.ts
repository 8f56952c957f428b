import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { GroupWrapper } from '@/group/GroupWrapper'

/** The groups and chats of the menu in their order: by name, small chats before large ones. */
export function groupLists(wrappers: GroupWrapper[]) {
  const { compare } = new Intl.Collator(ZvLanguageService.getLanguage(), { numeric: true })
  const byName = wrappers.toSorted((a, b) => compare(a.displayName, b.displayName))
  const groups = byName.filter(({ group }) => !group.rapid)
  const chats = byName.filter(({ group }) => group.rapid)
  const isFavorite = ({ group }: GroupWrapper) => group.favorite
  return {
    groups,
    chats: chats.toSorted((a, b) => (a.rapidGroupMemberCount ?? 0) - (b.rapidGroupMemberCount ?? 0)),
    favorites: [...groups.filter(isFavorite), ...chats.filter(isFavorite)],
  }
}
