import { zvHelper } from '@/shell/config'

interface OpenerPlugin {
  open(options: { filePath: string; contentType: string; openWithDefault: boolean }): Promise<void>
}

let opener: OpenerPlugin | undefined

/** Hands a file to another app: the one for its type, or one that the user chooses. Fails when none takes it. */
async function open(filePath: string, contentType: string, letUserChoose = false) {
  if (!zvHelper.isNativeShellPresent()) throw new Error('A browser opens no files in other apps')
  const { registerPlugin } = await import('@capacitor/core')
  opener ??= registerPlugin<OpenerPlugin>('FileOpener')
  await opener.open({ filePath, contentType, openWithDefault: !letUserChoose })
}

export const fileOpener = { open }
