import { pluginsOf } from './plugin'

/** Hands a file to another app: the one for its type, or one that the user chooses. Fails when none takes it. */
const open = (filePath: string, contentType: string, letUserChoose = false) =>
  pluginsOf(() => import('@capacitor-community/file-opener'))(({ FileOpener }) =>
    FileOpener.open({ filePath, contentType, openWithDefault: !letUserChoose }),
  )

export const fileOpener = { open }
