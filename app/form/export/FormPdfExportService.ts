/*
 * Lays out one filled-in form as a PDF file and saves it. Control runs from generateFormPdf to
 * describe, which first has the users of the form's history loaded, then fetches logo, pictures
 * and people side by side and puts the blocks in order: title, people, state, questions. The
 * helpers return lists of blocks, so a part that does not apply is an empty list and leaves no
 * gap. A failure on the way ends in the one catch of generateFormPdf, which reports it and answers
 * false.
 */
import { ZvDocumentCacheService } from '@/document/data/ZvDocumentCacheService'
import { ZvFileCacheService } from '@/document/data/ZvFileCacheService'
import { ZvFileSystemService } from '@/document/data/ZvFileSystemService'
import { PdfMakeService, type PdfElement, type PdfImages } from '@/document/pdf/PdfMakeService'
import { printableImage } from '@/document/pdf/printableImage'
import { dayjs } from '@/shell/languages/dates'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { nameOf } from '@/user/custom-fields/customFields'
import { UserCacheService } from '@/user/data/UserCacheService'
import { fullNameOf } from '@/user/differenceOf'
import { withGridAnswers } from '../data/answers'
import { hidesTimes } from '../data/anonymity'
import type { FormInstance, FormItem, FormWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { doneHeadings, stateNames } from '../editorStages'
import { answerText, filesText } from './answerTexts'

const label = (name: KeyUnder<'form-view-answers.label'>) => t(`form-view-answers.label.${name}`)

const isUpload = ({ type }: FormItem) => type === 'UPLOAD_DOCUMENT' || type === 'UPLOAD_IMAGE'

/**
 * Gives undefined for a file that is no picture or has no address, so that loadImages can drop it.
 * The large picture is preferred to the normal one.
 */
async function loadImage({ templateId, id: formId }: FormInstance, itemId: Id, galleryId: Id) {
  const document = await ZvDocumentCacheService.findMetadata({ type: 'form', templateId, formId, itemId, galleryId })
  const address = document.isImage && (document.imageUrlLarge ?? document.imageUrl)
  if (!address) return undefined
  return printableImage(await ZvFileSystemService.toBase64(ZvFileCacheService.completeAbsoluteUrl(address)))
}

/** The pictures among the files of each question. */
async function loadImages(form: FormInstance) {
  const lists = form.items.filter(isUpload).map(async ({ id, values }) => {
    const images = await Promise.all((values ?? []).map((galleryId) => loadImage(form, id!, galleryId as Id)))
    // Only real pictures stay in the list; questionOf takes the difference to the number of values
    // as the count of other files. Their order is that of the values, as Promise.all keeps it.
    return [id, images.filter((image) => image !== undefined)] as const
  })
  return new Map(await Promise.all(lists))
}

/** Who has sent, processed or ended the form, and when. */
async function personOf(
  wrapper: FormWrapper,
  stage: 'formStart' | 'formL1' | 'formDone',
  heading: KeyUnder<'form-view-answers.label'>,
) {
  const user = wrapper[`${stage}UserWrapper`]
  // Without a user the block appears only if the stage is marked anonymous, and even then not
  // where times are to be hidden, because the block shows the time.
  if (!user && (!wrapper[`${stage}Anonymous`] || hidesTimes(wrapper.form))) return []
  const picture = user && (await printableImage(await UserCacheService.getUserBase64Image(user.smallProfile.userId)))
  const name = fullNameOf(user?.smallProfile) || t('common.label.anonymous')
  const block: PdfElement[] = [{ text: label(heading), bold: true, fontSize: 12, margin: [0, 0, 0, 5] }]
  // The result is not used: whatever this adds has to be in the block before it is spread in the
  // next line.
  PdfMakeService.addUser(block, name, picture, new Date(wrapper[`${stage}At`]!))
  return [...block, { text: '', margin: [0, 40, 0, 0] }] satisfies PdfElement[]
}

function stateOf({ type, flowState }: FormInstance): PdfElement[] {
  if (type !== 'form') return []
  // INIT has no entry in stateNames, so a form not yet sent is given the text for being in process
  // here.
  const state = { text: label(flowState === 'INIT' ? 'in_process' : stateNames[flowState]) }
  return [{ text: [{ text: `${t('common.label.status')}: `, bold: true }, state], fontSize: 12 }]
}

/** On one page, unless it is longer. */
function questionOf(item: FormItem, images: string[] = []): PdfElement {
  // With three values of which one is a picture, this is 2 and the text becomes "2 files, 1
  // image". Without pictures the text comes from answerText, which counts all files together.
  const files = (item.values?.length ?? 0) - images.length
  const counts = [files && filesText(files, 'files'), images.length && filesText(images.length, 'images')]
  const text = images.length ? counts.filter(Boolean).join(', ') : answerText(item)
  const stack: PdfElement[] = [
    { text: nameOf(item.title), bold: true, fontSize: 12, margin: [0, 0, 0, 5] },
    { text, fontSize: images.length ? 9 : 10, margin: [0, 0, 0, 15] },
    ...images.map((image): PdfElement => ({ image, fit: [440, 420], alignment: 'center', margin: [0, 10, 0, 10] })),
  ]
  return { stack, unbreakable: true }
}

const line: PdfElement = {
  canvas: [{ type: 'line', x1: 0, y1: 0, x2: 485, y2: 0, dash: { length: 5 }, lineWidth: 0.5, lineColor: '#A0A2A5' }],
  margin: [0, 10, 0, 10],
}

async function describe(wrapper: FormWrapper) {
  // The questions are drawn from this result and not from wrapper.form, or grid cells ticked since
  // loading would be absent.
  const form = withGridAnswers(wrapper.form)
  // Has to be awaited before the block below, since personOf reads the users from this same
  // wrapper.
  await FormCacheService.initHistoryUsers(wrapper, true)
  const [logo, images, ...people] = await Promise.all([
    PdfMakeService.loadTenantLogo(),
    loadImages(form),
    personOf(wrapper, 'formStart', `${form.type}_created`),
    personOf(wrapper, 'formL1', 'first_receiver'),
    personOf(wrapper, 'formDone', doneHeadings[form.type]),
  ])
  const content: PdfElement[] = [
    ...(logo ? [{ image: 'logo', fit: [65, 65] as [number, number], relativePosition: { x: 420, y: 0 } }] : []),
    { columns: [{ text: nameOf(form.title), width: 250, fontSize: 18, margin: [0, 10, 0, 10] }, { text: '' }] },
    ...people.flat(),
    ...stateOf(form),
    line,
    ...form.items.map((item) => questionOf(item, images.get(item.id))),
  ]
  // The key must stay "logo", the name by which the content above refers to the picture. Without a
  // logo both are left out.
  const pictures: PdfImages = logo ? { logo } : {}
  return { content, pictures }
}

/** The form's title with whoever has filled it in, and the day: many of them lie in one folder. */
function fileNameOf(wrapper: FormWrapper) {
  const { type, flowType, title } = wrapper.form
  // A form that goes to somebody is named after its sender and the day of sending, all else after
  // whoever completed it. Parts that are absent are dropped, so a title alone is possible.
  const stage = type === 'form' && flowType !== 'LEVEL_ZERO' ? 'formStart' : 'formDone'
  const [at, user] = [wrapper[`${stage}At`], wrapper[`${stage}UserWrapper`]]
  const day = at && dayjs(at).format('YYYY-MM-DD')
  return [nameOf(title), user?.smallProfile.userDisplayName.replaceAll(',', ''), day].filter(Boolean).join(' ')
}

/** Saves a filled-in form as a PDF file, and tells whether it has. Users are told of failures. */
async function generateFormPdf(wrapper: FormWrapper) {
  try {
    const { content, pictures } = await describe(wrapper)
    // The await keeps a failed save inside this try; a bare return would pass the rejection on to
    // the caller.
    return await PdfMakeService.generateAndDownloadPdf(content, pictures, fileNameOf(wrapper))
  } catch (error) {
    reportFailure(error, 'FormPdfExportService: Error loading images for pdf form export', { tell: true })
    return false
  }
}

export const FormPdfExportService = { generateFormPdf }
