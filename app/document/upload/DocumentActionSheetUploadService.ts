import { Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { chooseFiles } from './chooseFiles'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { ZvCameraService } from './ZvCameraService'

type Picked = DocumentForUploadResult[] | undefined
interface Source {
  textKey: string
  pick(): Promise<Picked>
}

/** Choosers and cameras of phones offer each other by themselves; only the Android app has to ask. */
const mustAsk = () => Config.OS.isAndroid && zvHelper.isNativeShellPresentOrMocked()

const listOf = (picked: Promise<DocumentForUploadResult>) => picked.then((file) => [file])

const camera = (front: boolean): Source => ({
  textKey: 'common.imageupload.asbutton.take_photo',
  pick: () => listOf(ZvCameraService.takePhoto(front)),
})
const library = (several: boolean): Source => ({
  textKey: 'common.imageupload.asbutton.image_library',
  pick: () =>
    several ? ZvCameraService.chooseMultipleImagesFromLibrary() : listOf(ZvCameraService.chooseFromLibrary()),
})
const videos: Source = { textKey: 'common.imageupload.asbutton.video_library', pick: () => chooseFiles('videos') }
const documents: Source = {
  textKey: 'common.documentupload.asbutton.pick_a_document',
  pick: () => chooseFiles('documents'),
}

function ask(sources: Source[], clickEvent?: Event) {
  return new Promise<Picked>((resolve) =>
    ZvActionSheetService.show(
      {
        buttons: sources.map(({ textKey }) => ZvActionSheetService.addButton(t(textKey))),
        buttonClicked(index) {
          // The pickers also fail when the user leaves them without a choice.
          sources[index]!.pick().then(resolve, () => resolve(undefined))
          return true
        },
        cancelText: t('common.asbutton.cancel'),
        cancel: () => resolve(undefined),
      },
      clickEvent,
    ),
  )
}

function pickSeveral(imagesOnly: boolean, clickEvent?: Event): Promise<Picked> {
  if (!mustAsk()) return chooseFiles(imagesOnly ? 'images' : 'documents')
  const sources = [camera(false), library(true)]
  if (imagesOnly) return ask(sources, clickEvent)
  // Android 10 has no way to the videos.
  return ask([...sources, ...(Config.platformVersion === '10' ? [] : [videos]), documents], clickEvent)
}

async function pickOne(front: boolean, clickEvent?: Event) {
  const picked = await (mustAsk() ? ask([camera(front), library(false)], clickEvent) : chooseFiles('image'))
  return picked?.[0]
}

/** Lets people on phones and tablets choose what to upload. Gives nothing when they cancel. */
export const DocumentActionSheetUploadService = {
  /** Several files, or pictures. */
  showDocumentActionSheetWithCameraDirectionBack: pickSeveral,
  /** A portrait. */
  showImageActionSheetWithCameraDirectionFront: (clickEvent?: Event) => pickOne(true, clickEvent),
  /** One picture of something else. */
  showImageActionSheetWithCameraDirectionBack: (clickEvent?: Event) => pickOne(false, clickEvent),
}
