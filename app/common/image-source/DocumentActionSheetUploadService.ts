/*
 * Lets the user pick one picture and resolves with nothing when they leave without one. In the
 * native Android app an action sheet leads to the camera or the library, and the result carries an
 * address. Everywhere else a hidden file input supplies a file, which `BrowserUploadService` turns
 * into a data URL. `noEdit` matters only to the native pickers.
 */
import { Config, zvHelper } from '../../shell/config'
import { t } from '../../shell/languages/texts'
import { ZvActionSheetService } from '../modal/ZvActionSheetService'
import { ACCEPTED_IMAGES, BrowserUploadService } from './BrowserUploadService'
import type { DocumentForUploadResult } from './DocumentForUploadResult'
import { ZvCameraService } from './ZvCameraService'

type Picked = Promise<DocumentForUploadResult | undefined>

/** One picture for a profile. The browsers of phones offer camera and library by themselves, the Android app asks. */
function showImageActionSheetWithCameraDirectionFront(noEdit: boolean, clickEvent?: Event): Picked {
  if (!zvHelper.isNativeShellPresent() || !Config.OS.isAndroid) return pickInBrowser()
  return new Promise((resolve) => {
    // In the order of the buttons below, because `buttonClicked` picks by index: 0 takes a photo,
    // 1 opens the library.
    const sources = [() => ZvCameraService.takePhoto(noEdit, true), () => ZvCameraService.chooseFromLibrary(noEdit)]
    ZvActionSheetService.show(
      {
        buttons: [
          ZvActionSheetService.addButton(t('common.imageupload.asbutton.take_photo')),
          ZvActionSheetService.addButton(t('common.imageupload.asbutton.image_library')),
        ],
        buttonClicked(index) {
          // The pickers also fail when the user leaves them without a picture.
          sources[index]!().then(resolve, () => resolve(undefined))
          return true
        },
        cancelText: t('common.asbutton.cancel'),
        cancel: () => resolve(undefined),
      },
      clickEvent,
    )
  })
}

async function pickInBrowser(): Picked {
  const file = await chooseFile()
  return file && BrowserUploadService.browserUpload(file)
}

function chooseFile() {
  // The input stays in the page after use, so the one from an earlier pick is removed before its
  // id is used again.
  document.getElementById('action-sheet-file-input-image')?.remove()
  const input = document.createElement('input')
  input.id = 'action-sheet-file-input-image'
  input.type = 'file'
  input.accept = ACCEPTED_IMAGES
  input.hidden = true
  document.body.append(input)
  return new Promise<File | undefined>((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0]))
    // Without this the promise would stay pending once the chooser is closed with no file.
    input.addEventListener('cancel', () => resolve(undefined))
    input.click()
  })
}

export const DocumentActionSheetUploadService = { showImageActionSheetWithCameraDirectionFront }
