import { expect, it, vi } from 'vitest'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { MimeTypeService } from './MimeTypeService'

const { lookupFileInfo, lookupFileInfoBlob, getFileCategory } = MimeTypeService

it.each([
  ['Kai 4.JPG', 'jpg', 'JPG', 'image', 'image/jpeg', true, 'Kai 4'],
  ['Kran.jfif', 'jfif', 'JFIF', 'image', 'image/jpeg', true, 'Kran'],
  ['content://camera/1.jpeg?1700', 'jpeg', 'JPEG', 'image', 'image/jpeg', true, '1'],
  ['a/Urlaub.heic', 'heic', 'HEIC', 'image', 'image/heic', false, 'Urlaub'],
  ['Drone.AVI', 'avi', 'AVI', 'doc', 'video/x-msvideo', false, 'Drone'],
  ['Kasse.xlsm', 'xlsm', 'XLSM', 'excel', 'application/vnd.ms-excel.sheet.macroEnabled.12', false, 'Kasse'],
  ['voice.m4a', 'm4a', 'M4A', 'audio', 'audio/mp4', false, 'voice'],
  ['archive.tar.gz', 'gz', 'GZ', 'archive', 'application/gzip', false, 'archive.tar'],
  ['Ku\u0308rzel_MU\u0308L.pdf', 'pdf', 'PDF', 'pdf', 'application/pdf', false, 'K\u00FCrzel_M\u00DCL'],
  ['README?x', 'readme', 'README', 'doc', 'application/octet-stream', false, 'README?x'],
  ['odd.constructor', 'constructor', 'CONSTRUCTOR', 'doc', 'application/octet-stream', false, 'odd'],
])('%s', (path, extension, fileType, category, mimeType, isImage, filenameWithoutExtension) => {
  const expected = { extension, fileType, category, mimeType, isImage, filenameWithoutExtension }
  expect(lookupFileInfo(path)).toMatchObject(expected)
  expect(getFileCategory(path)).toBe(category)
})

it('takes the name that is given, and the extension of the path', () => {
  expect(lookupFileInfo('/tmp/123.pdf', 'Plan v1.2.pdf')).toMatchObject({
    filename: 'Plan v1.2.pdf',
    filenameWithoutExtension: 'Plan v1.2',
    pathWithoutName: '/tmp/',
    extension: 'pdf',
  })
})

it('an empty path counts as some document', () => {
  const log = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  expect(lookupFileInfo('')).toEqual({ fileType: 'DOC', category: 'doc', mimeType: 'application/octet-stream' })
  expect(getFileCategory('')).toBe('doc')
  expect(log).toHaveBeenCalledTimes(2)
})

it.each([
  ['image/png', 'Image.png', 'image', true],
  ['image/jpeg', 'Image.jpg', 'image', true],
  ['video/quicktime', 'Video.mov', 'video', false],
  ['image/odd', 'Image.unknown', undefined, false],
])('a blob of the type %s', (type, filename, category, isImage) => {
  expect(lookupFileInfoBlob(new Blob([], { type }))).toEqual({ filename, category, mimeType: type, isImage })
})
