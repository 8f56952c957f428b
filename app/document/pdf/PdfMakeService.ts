import type { Content, StyleDictionary, TDocumentDefinitions } from 'pdfmake/interfaces'
import { fileOpener } from '@/device/fileOpener'
import { BASE_CONFIG, Config } from '@/shell/config'
import { http } from '@/shell/http/http'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { ZvFileSystemService } from '../data/ZvFileSystemService'
import { ImageUrlService } from '@/tenant/ImageUrlService'
import { lookOf } from '@/tenant/look'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { openWindowForPdf, saveInBrowser, showInWindow, toDataUrl } from '@/ui/utilities/blobs'
import { withDrawnText } from './drawnText'
import { printableImage } from './printableImage'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'

export type PdfElement = Content
/** Data URLs by the names under which the content refers to them. */
export type PdfImages = Record<string, string>

type Writer = typeof import('pdfmake/build/pdfmake')
let writer: Promise<Writer> | undefined

/**
 * A font in the form in which the writer takes files. It would ask for it only when it writes, and the line can be gone
 * by then.
 */
async function loadFont({ default: url }: { default: string }) {
  const { data } = await http.get<Blob>(new URL(url, location.href).href, { responseType: 'blob' })
  return (await toDataUrl(data)).replace(/^.*,/, '')
}

async function load(): Promise<Writer> {
  const [pdf, regular, medium] = await Promise.all([
    import('pdfmake/build/pdfmake'),
    import('pdfmake/fonts/Roboto/Roboto-Regular.ttf?url').then(loadFont),
    import('pdfmake/fonts/Roboto/Roboto-Medium.ttf?url').then(loadFont),
  ])
  const loaded = (pdf as { default?: Writer }).default ?? pdf
  loaded.addVirtualFileSystem({ regular, medium })
  loaded.addFonts({ Roboto: { normal: 'regular', bold: 'medium' } })
  return loaded
}

/** The writer is large: screens that will need it let it load while the user still writes. */
async function init() {
  writer ??= load()
  try {
    return await writer
  } catch (error) {
    writer = undefined // the next call tries again
    throw error
  }
}

/** The room between the margins, in points. */
const PAGE_WIDTH = 515
const LANDSCAPE_WIDTH = 762

function describe(content: PdfElement[], images: PdfImages, name: string, landscape: boolean): TDocumentDefinitions {
  const styles: StyleDictionary = {
    header: { fontSize: 26, margin: [0, 0, 0, 25], alignment: 'center' },
    subHeader: { fontSize: 18, margin: [0, 25, 0, 20], alignment: 'center' },
    field: { fontSize: 12, margin: [0, 3, 0, 3] },
    accountDetailsField: { fontSize: 11, bold: true, color: '#6D7173' },
    tableHeader: {
      fontSize: 13,
      bold: true,
      color: 'white',
      fillColor: TenantConfigurationService.getTenantProperties().primaryColor,
    },
  }
  return {
    pageSize: 'A4',
    pageOrientation: landscape ? 'landscape' : 'portrait',
    content: withDrawnText(content, landscape ? LANDSCAPE_WIDTH : PAGE_WIDTH, styles),
    images,
    language: ZvLanguageService.getLanguage(),
    displayTitle: Boolean(name),
    info: { title: name || undefined, author: BASE_CONFIG.settings.pdfAuthor },
    styles,
  }
}

/** Writes a PDF file. Fails when the user has been told. */
async function write(content: PdfElement[], images: PdfImages, name: string, landscape: boolean): Promise<Blob> {
  try {
    const pdf = (await init()).createPdf(describe(content, images, name, landscape))
    return await (pdf as unknown as { getBlob(): Promise<Blob> }).getBlob()
  } catch (error) {
    reportFailure(error, 'PdfMakeService: Error creating the file', { tell: true })
    throw error
  }
}

async function generatePdf(content: PdfElement[], images: PdfImages, name: string, landscape = false) {
  const pdf = await withSpinner(() => write(content, images, name, landscape))
  return new File([pdf], `${name}.pdf`, { type: 'application/pdf' })
}

async function openOnDevice(pdf: Blob, name: string) {
  try {
    await fileOpener.open(decodeURI(await ZvFileSystemService.writePdf(pdf, name)), 'application/pdf')
  } catch (error) {
    reportFailure(error, 'PdfMakeService: Error opening the file', { tell: true })
  }
}

/** Letters of all languages stay, as in the names of other exports. */
const downloadName = (name: string) => `${name.replace(/[^\p{L}\p{M}\d._-]/gu, '_')}.pdf`

/** Tells whether the user has got the file. */
async function deliver(
  shown: Window | null,
  ...[content, images, name, landscape = false]: Parameters<typeof generatePdf>
) {
  try {
    const pdf = await write(content, images, name, landscape)
    if (!Config.IsBuildTargetBrowser) await openOnDevice(pdf, name)
    else if (shown) showInWindow(shown, pdf)
    else saveInBrowser(pdf, downloadName(name))
    return true
  } catch {
    shown?.close() // the user has been told
    return false
  }
}

async function generateAndOpenPdf(...pdf: Parameters<typeof generatePdf>) {
  if (ZvDocumentCacheService.warnAboutAdBlockerIfActive()) return
  const shown = Config.IsBuildTargetBrowser ? openWindowForPdf() : null
  await withSpinner(() => deliver(shown, ...pdf))
}

/** Names who has written something, and when. The lines take no room: what follows keeps its own distance. */
function addUser(content: PdfElement[], displayName: string, image: string | undefined, date: Date) {
  if (image) content.push({ image, fit: [25, 25], relativePosition: { x: 0, y: 0 } })
  const when = ZvDateFormatService.formatDateAndTime(date, true)
  content.push(
    { text: displayName, fontSize: 10, relativePosition: { x: 40, y: 0 } },
    { text: when, fontSize: 9, color: 'grey', relativePosition: { x: 40, y: 15 } },
  )
}

/** The organisation's icon, or the app's, in a form that fits into a PDF file. */
async function loadTenantLogo() {
  const logo = await ZvFileSystemService.toBase64(ImageUrlService.tenantAppIconBig())
  return printableImage(logo, lookOf(TenantConfigurationService.getTenantProperties(), false)['--zv-logo-ground'])
}

/** Writes PDF files from a description of their content. */
export const PdfMakeService = {
  init,
  generatePdf,
  generateAndOpenPdf,
  /** Tells whether it was saved. Callers show the wait: it can be one among many. */
  generateAndDownloadPdf: (...pdf: Parameters<typeof generatePdf>) => deliver(null, ...pdf),
  addUser,
  loadTenantLogo,
}
