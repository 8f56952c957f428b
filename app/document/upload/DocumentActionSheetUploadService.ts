import { Config, zvHelper } from '@/shell/config'
import { noticeKeys } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showActions, type SheetAction } from '@/ui/modal/showActions'
import { tellNoAccess } from '@/ui/modal/tellNoAccess'
import { chooseFiles } from './chooseFiles'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import type { PhotoPlace } from './latePhoto'
import { ZvCameraService } from './ZvCameraService'

type Picked = DocumentForUploadResult[] | undefined
type Source = SheetAction<Picked>

/** Choosers and cameras of phones offer each other by themselves; only the Android app has to ask. */
const mustAsk = () => Config.OS.isAndroid && zvHelper.isNativeShellPresentOrMocked()

const camera = (front: boolean, place?: PhotoPlace): Source => ({
  text: t('common.imageupload.asbutton.take_photo'),
  icon: 'camera',
  run: () => ZvCameraService.takePhoto(front, place),
})
const library = (several: boolean, place?: PhotoPlace): Source => ({
  text: t('common.imageupload.asbutton.image_library'),
  icon: 'picture',
  run: () => (several ? ZvCameraService.chooseMultipleImagesFromLibrary() : ZvCameraService.chooseFromLibrary(place)),
})
const videos = (): Source => ({
  text: t('common.imageupload.asbutton.video_library'),
  icon: 'video',
  run: () => chooseFiles('videos'),
})
const documents = (): Source => ({
  text: t('common.documentupload.asbutton.pick_a_document'),
  icon: 'file',
  run: () => chooseFiles('documents'),
})

/** Whoever gets no picture although they have chosen one is told why. */
const ask = (sources: (Source | false)[], clickEvent?: Event) =>
  showActions(undefined, sources, clickEvent).catch(tellFailure)

function tellFailure(error: unknown) {
  if ((error as { code?: string }).code === 'PERMISSION_DENIED') return void tellNoAccess('camera')
  reportFailure(error, 'ZvCameraService: Error picking images/videos', {
    tell: noticeKeys('common.imageupload.notification', 'error.unknown_error'),
  })
}

function pickSeveral(imagesOnly: boolean, clickEvent?: Event, place?: PhotoPlace): Promise<Picked> {
  if (!mustAsk()) return chooseFiles(imagesOnly ? 'images' : 'documents')
  const sources = [camera(false, place), library(true)]
  if (imagesOnly) return ask(sources, clickEvent)
  // Android 10 has no way to the videos.
  return ask([...sources, Config.platformVersion !== '10' && videos(), documents()], clickEvent)
}

async function pickOne(front: boolean, clickEvent?: Event, place?: PhotoPlace) {
  const picked = await (mustAsk()
    ? ask([camera(front, place), library(false, place)], clickEvent)
    : chooseFiles('image'))
  return picked?.[0]
}

/** Lets people on phones and tablets choose what to upload. Gives nothing when they cancel. */
export const DocumentActionSheetUploadService = {
  /** Lets the user choose several files, or pictures. */
  showDocumentActionSheetWithCameraDirectionBack: pickSeveral,
  /** Lets the user choose one picture; that of a person is taken with the camera in `front`. */
  pickOne,
}
