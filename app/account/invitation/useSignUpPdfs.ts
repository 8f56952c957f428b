import { shallowReactive } from 'vue'
import { PdfMakeService, type PdfImages } from '@/document/pdf/PdfMakeService'
import { printableImage } from '@/document/pdf/printableImage'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { withSpinner } from '@/ui/modal/withSpinner'
import { storeAddresses, storeBadges } from '../installation/stores'
import { codeList, signUpSheet, type Invitee } from './signUpSheet'

const load = async (url: string) => printableImage(await ZvFileSystemService.toDataURL(url))

/** The pictures of the sheets. One that can't be loaded is left out. */
async function loadImages(): Promise<PdfImages> {
  const { appStore, playStore } = storeAddresses()
  const loads = {
    logo: PdfMakeService.loadTenantLogo(),
    defaultLogo: load(ImageUrlService.tenantAppIconBig(true)),
    openLink: load('images/signupinstructions/open_link.png'),
    clickCreateAccount: load('images/signupinstructions/click_create_account.png'),
    appStore: appStore ? load(storeBadges.appStore) : undefined,
    playStore: playStore ? load(storeBadges.playStore) : undefined,
  }
  const images = await Promise.all(
    Object.entries(loads).map(async ([name, image]) => [name, await Promise.resolve(image).catch(() => undefined)]),
  )
  return Object.fromEntries(images.filter(([, image]) => image)) as PdfImages
}

/**
 * Printable sheets that pass codes on. What they need loads when a dialog opens, since browsers only let a PDF open right
 * after the click; until then nothing `isReady`.
 */
export function useSignUpPdfs() {
  const state = shallowReactive({ isReady: false })
  let images: PdfImages = {}
  let writeFor: Awaited<ReturnType<typeof ZvLanguageService.loadForReaders>> = (_, write) => write()
  const writer = PdfMakeService.init().catch(() => undefined) // the click tries again, and tells
  const { addressUserFormally } = TenantConfigurationService.getTenantProperties()
  const texts = ZvLanguageService.loadForReaders(addressUserFormally).catch(() => writeFor) // better than no sheet
  void Promise.all([loadImages(), texts, writer]).then((loaded) => {
    ;[images, writeFor] = loaded
    state.isReady = true
  })
  const sheets = (invitees: Invitee[]) =>
    invitees.map((invitee) => writeFor(invitee.userWrapper.user.language, () => signUpSheet(invitee, images)))
  const title = () => t('signupinstructions.document_title')

  return {
    state,
    open: (invitees: Invitee[]) => PdfMakeService.generateAndOpenPdf(sheets(invitees), images, title()),
    /** Several are sent on side by side: each names whom it is for. */
    download(invitee: Invitee) {
      const name = `${title()} ${invitee.userWrapper.smallProfile.userDisplayName}`.replace(',', '')
      return withSpinner(() => PdfMakeService.generateAndDownloadPdf(sheets([invitee]), images, name))
    },
    openCodes: (invitees: Invitee[]) => PdfMakeService.generateAndOpenPdf(codeList(invitees), {}, title()),
  }
}
