import { beforeEach, expect, it, test, vi } from 'vitest'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { http } from '@/shell/http/http'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvFileSystemService } from './ZvFileSystemService'
import { answerWith } from '@/testing/answerWith'

const { convertBase64ToBlob, makeFilenameSafe, toDataURL, toDataURLServerImage } = ZvFileSystemService
const get = vi.spyOn(http, 'get')
const log = vi.spyOn(zvRemoteLogger, 'error')
beforeEach(() => {
  get.mockReset()
  log.mockReset().mockReturnValue()
})

test('safe names keep their length', () => {
  expect(makeFilenameSafe('Grüße (1) a-B_2.pdf')).toBe('Gr__e__1__a-B_2.pdf')
})

it('downloads as a data URL', async () => {
  get.mockResolvedValue(answerWith(new Blob(['{}'], { type: 'application/json' })))
  expect(await toDataURL('/a')).toBe('data:application/json;base64,e30=')
  // The same JSON answer counts as nothing here, because this variant drops JSON and empty bodies.
  expect(await toDataURLServerImage('/a')).toBeUndefined()
  expect(await toDataURL('data:,a')).toBe('data:,a')
})

// Status 500 is logged once, 521 rejects alike but unlogged, and 0 rejects with the bare number.
it.each([
  [500, 'error, status code 500', 1],
  [521, 'error, status code 521', 0],
  [0, 0, 0],
])('fails with %s', async (status, reason, logs) => {
  const url = 'https://host/a?X-AUTH-TOKEN=secret&b=1'
  get.mockRejectedValue(new FailedResponse(status, { method: 'GET', url, headers: {} }))
  await expect(toDataURL(url)).rejects.toBe(reason)
  expect(log).toHaveBeenCalledTimes(logs)
  expect(JSON.stringify(log.mock.calls)).not.toContain('secret')
})

it('a missing file is nothing', async () => {
  get.mockRejectedValue(new FailedResponse(404, { method: 'GET', url: '', headers: {} }))
  expect(await toDataURLServerImage('/a')).toBeUndefined()
})

it('makes a blob of a data URL of the named type only', async () => {
  const blob = convertBase64ToBlob(`data:text/plain;base64,${btoa('Hello')}`, 'text/plain')
  expect([await blob.text(), blob.type]).toEqual(['Hello', 'text/plain'])
  // Without a type the expected prefix is `data:;base64,`, so the whole text reaches `atob`, which
  // rejects the colon.
  expect(() => convertBase64ToBlob('data:text/plain;base64,aa')).toThrow(/./)
})
