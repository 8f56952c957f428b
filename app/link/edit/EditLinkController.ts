/*
 * Holds the state behind the editor of a quick link, new or existing. The fields work on a copy of
 * the link, and an address is written into it for the language in view, which can also change the
 * picture. Saving first checks titles and addresses, then asks about the readers, and creating,
 * updating and removing go through LinkCacheService.
 */
import { computed, reactive, shallowRef } from 'vue'
import { recordSaving, type Unsaved } from '@/content/recordSaving'
import { DefaultImageService } from '@/document/image/DefaultImageService'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { isNameMissing } from '@/ui/modal/missingName'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { isWebAddress } from '@/ui/open-url/isWebAddress'
import { PermissionService } from '@/user/roles/PermissionService'
import type { NewQuickLink } from '../data/Link'
import { LinkCacheService } from '../data/LinkCacheService'
import { networkOf } from '../data/networks'
import type { EditLinkParameters } from '../dialogs'
import { networkPicture } from './networkPictures'

type EditedLink = NewQuickLink & Unsaved

const nobody = { userIds: [], userGroupIds: [] }

/** A new link, which only its creator sees at first. */
const newLink = (network: EditLinkParameters['embedSocialLink']): EditedLink => ({
  names: { [ZvLanguageService.getLanguage()]: '' },
  urls: {},
  imageBase64: network ? networkPicture(network) : '',
  embedded: Boolean(network),
  activeInInternalArea: true,
  activeInPublicArea: false,
  favorite: false,
  readerRestriction: { userIds: [UserService.getUserId()!], userGroupIds: [] },
})

/** A language in which the title or a right address is missing: tells the user in which. */
const isIncomplete = ({ names, urls }: EditedLink) =>
  isNameMissing(
    Object.fromEntries(
      Object.entries(names).map(([language, name]) => [language, isWebAddress(urls[language]) ? name : '']),
    ),
  )

export function useEditLinkController({ link, embedSocialLink }: EditLinkParameters, closeModal: CloseModal<true>) {
  // The empty lists come first, so that those of the link win and a link without a restriction
  // still has both.
  const before = link && { ...link, readerRestriction: { ...nobody, ...link.readerRestriction } }
  const work = useWorkingCopy<EditedLink, true>({
    name: 'AddOrEditLinkController',
    record: before ?? newLink(embedSocialLink),
    isNew: !link,
    closeModal,
    keep: { name: `link/${link?.id ?? 'new'}`, fields: ['names', 'urls'] },
  })
  const { copy } = work

  async function loadDefaultPicture() {
    try {
      const picture = await ZvFileSystemService.toDataURL(DefaultImageService.getDefaultImageForLink())
      // The picture is looked at again after the wait: an address entered meanwhile may have
      // brought that of its network, which must stay.
      copy.imageBase64 ||= picture ?? ''
    } catch (error) {
      reportFailure(error, 'AddOrEditLinkController: Error loading the default picture')
    }
  }
  // A new link for a network has its picture already and loads none.
  if (!copy.imageBase64) void loadDefaultPicture()

  const language = shallowRef('')
  const network = () => networkOf(...Object.values(copy.urls))
  /** The address in the language in view. One on another social network brings its picture. */
  const address = computed({
    get: () => copy.urls[language.value] ?? '',
    set(url) {
      // Has to be read before the address is written, or there would be no change to see. Going
      // from facebook.com/a to facebook.com/b keeps the network, and so a picture chosen in
      // between; going from example.com to xing.com brings the sign of Xing. The addresses in all
      // languages count together.
      const before = network()
      copy.urls[language.value] = url
      const now = network()
      if (now && now !== before) copy.imageBase64 = networkPicture(now)
    },
  })

  // Inside reactive, language and address are read and set without `.value`.
  return reactive({
    isNew: !link,
    link: copy,
    language,
    address,
    ...recordSaving<EditedLink>({
      work,
      // The question about the readers comes only once the check has passed. A title whose address
      // is no web address, such as example.com without https, is handed to that check as empty.
      mayBeSaved: async (form) =>
        !isIncomplete(form) &&
        PermissionService.showReallySaveDialogWithRestrictionWarning([form.readerRestriction], form),
      deletion: ['add-or-edit-link.popup.title.delete_link', 'add-or-edit-link.popup.body.delete_link'],
      create: LinkCacheService.create,
      update: LinkCacheService.update,
      remove: LinkCacheService.remove,
    }),
    /** Closes the editor without a question: little is lost. */
    cancel: () => work.close(),
  })
}
