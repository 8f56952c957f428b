/*
 * Checks what a path and an optional name tell about a file, including odd extensions and an empty
 * path.
 */
import { expect, it, vi } from 'vitest'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { MimeTypeService } from './MimeTypeService'

const { lookupFileInfo, getFileCategory } = MimeTypeService

// The extension is what follows the last dot, without a query: 1.jpeg?1700 gives jpeg. README?x
// has no dot, so all of it is taken and README remains. The name with the separate accents is
// expected with composed letters, and constructor must not be found as an inherited property.
it.each([
  ['Kai 4.JPG', 'JPG', 'image', 'image/jpeg', true, 'Kai 4'],
  ['Kran.jfif', 'JFIF', 'image', 'image/jpeg', true, 'Kran'],
  ['content://camera/1.jpeg?1700', 'JPEG', 'image', 'image/jpeg', true, '1'],
  ['a/Urlaub.heic', 'HEIC', 'image', 'image/heic', false, 'Urlaub'],
  ['Drone.AVI', 'AVI', 'doc', 'video/x-msvideo', false, 'Drone'],
  ['Kasse.xlsm', 'XLSM', 'excel', 'application/vnd.ms-excel.sheet.macroEnabled.12', false, 'Kasse'],
  ['voice.m4a', 'M4A', 'audio', 'audio/mp4', false, 'voice'],
  ['archive.tar.gz', 'GZ', 'archive', 'application/gzip', false, 'archive.tar'],
  ['Ku\u0308rzel_MU\u0308L.pdf', 'PDF', 'pdf', 'application/pdf', false, 'K\u00FCrzel_M\u00DCL'],
  ['README?x', 'README', 'doc', 'application/octet-stream', false, 'README?x'],
  ['odd.constructor', 'CONSTRUCTOR', 'doc', 'application/octet-stream', false, 'odd'],
])('%s', (path, fileType, category, mimeType, isImage, filenameWithoutExtension) => {
  const expected = { fileType, category, mimeType, isImage, filenameWithoutExtension }
  expect(lookupFileInfo(path)).toMatchObject(expected)
  expect(getFileCategory(path)).toBe(category)
})

it('takes the name that is given, and the extension of the path', () => {
  // Only the last extension is cut off, so the dot in v1.2 stays.
  expect(lookupFileInfo('/tmp/123.pdf', 'Plan v1.2.pdf')).toMatchObject({
    filename: 'Plan v1.2.pdf',
    filenameWithoutExtension: 'Plan v1.2',
    fileType: 'PDF',
  })
})

it('an empty path counts as some document', () => {
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  expect(lookupFileInfo('')).toEqual({ fileType: 'DOC', category: 'doc', mimeType: 'application/octet-stream' })
  expect(getFileCategory('')).toBe('doc')
  // Once for each of the two calls above.
  expect(log).toHaveBeenCalledTimes(2)
})
