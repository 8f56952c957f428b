/*
 * Checks which chooser `pickFiles` opens. On phones, known by the configuration or by a touch-only
 * pointer, a file input is clicked directly; elsewhere the upload dialog is asked, and the input
 * stays untouched.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { Config } from '@/shell/config'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { pickFiles } from './pickFiles'

afterEach(() => {
  vi.restoreAllMocks()
  // Assigned directly in the test, so restoring the mocks doesn't reset it.
  Config.isMobileOrTablet = false
})

it.each([
  ['a phone', true, false, true],
  ['a phone whose browser says that it is a computer', false, true, true],
  ['a computer', false, false, false],
])('%s opens its own choice at once: %#', async (_device, isMobile, hasOnlyTouch, opensOwn) => {
  Config.isMobileOrTablet = isMobile
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: hasOnlyTouch } as MediaQueryList)
  const dialog = vi.fn<() => Promise<undefined>>().mockResolvedValue(undefined)
  Object.assign(ZvModalService, { showBrowserUploadDialog: dialog })
  const opened: unknown[] = []
  // Notes how the input is set up, then cancels at once, which has to end the choice with
  // undefined.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    opened.push([this.accept, this.multiple])
    this.dispatchEvent(new Event('cancel'))
  })
  expect(await pickFiles({ multipleUpload: true }, 'Error')).toBeUndefined()
  expect(opened).toEqual(opensOwn ? [['', true]] : [])
  expect(dialog).toHaveBeenCalledTimes(opensOwn ? 0 : 1)
})
