import { Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { showActions, type SheetAction } from '@/ui/modal/showActions'
import { chooseFiles } from './chooseFiles'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { ZvCameraService } from './ZvCameraService'

type Picked = DocumentForUploadResult[] | undefined
type Source = SheetAction<Picked>

/** Choosers and cameras of phones offer each other by themselves; only the Android app has to ask. */
const mustAsk = () => Config.OS.isAndroid && zvHelper.isNativeShellPresentOrMocked()

const listOf = (picked: Promise<DocumentForUploadResult>) => picked.then((file) => [file])

const camera = (front: boolean): Source => ({
  text: t('common.imageupload.asbutton.take_photo'),
  icon: 'camera',
  run: () => listOf(ZvCameraService.takePhoto(front)),
})
const library = (several: boolean): Source => ({
  text: t('common.imageupload.asbutton.image_library'),
  icon: 'picture',
  run: () =>
    several ? ZvCameraService.chooseMultipleImagesFromLibrary() : listOf(ZvCameraService.chooseFromLibrary()),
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

/** The pickers also fail when the user leaves them without a choice. */
const ask = (sources: (Source | false)[], clickEvent?: Event) =>
  showActions(undefined, sources, clickEvent).catch(() => undefined)

function pickSeveral(imagesOnly: boolean, clickEvent?: Event): Promise<Picked> {
  if (!mustAsk()) return chooseFiles(imagesOnly ? 'images' : 'documents')
  const sources = [camera(false), library(true)]
  if (imagesOnly) return ask(sources, clickEvent)
  // Android 10 has no way to the videos.
  return ask([...sources, Config.platformVersion !== '10' && videos(), documents()], clickEvent)
}

async function pickOne(front: boolean, clickEvent?: Event) {
  const picked = await (mustAsk() ? ask([camera(front), library(false)], clickEvent) : chooseFiles('image'))
  return picked?.[0]
}

/** Lets people on phones and tablets choose what to upload. Gives nothing when they cancel. */
export const DocumentActionSheetUploadService = {
  /** Lets the user choose several files, or pictures. */
  showDocumentActionSheetWithCameraDirectionBack: pickSeveral,
  /** Lets the user choose a portrait. */
  showImageActionSheetWithCameraDirectionFront: (clickEvent?: Event) => pickOne(true, clickEvent),
  /** Lets the user choose one picture of something else. */
  showImageActionSheetWithCameraDirectionBack: (clickEvent?: Event) => pickOne(false, clickEvent),
}
