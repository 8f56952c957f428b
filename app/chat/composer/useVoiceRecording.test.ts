/*
 * Runs the composable inside a server-rendered app, which gives it a setup context without a DOM,
 * and stops a recording whose file is either empty or has bytes. The empty one has to end at once
 * with `done(false)`; the other stays in the draft and calls nobody.
 */
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { expect, test, vi } from 'vitest'
import { audioRecorder } from '@/device/audioRecorder'
import { later } from '@/testing/later'
import { useVoiceRecording } from './useVoiceRecording'

test.each([
  ['without any sound ends at once, as there is nothing to send', '', false],
  ['with sound waits for its user', 'Hello', true],
])('a recording that is stopped %s', async (_, sound, waits) => {
  const stop = async () => new File([sound], 'voice.m4a')
  vi.spyOn(audioRecorder, 'start').mockResolvedValue({ stop, cancel: () => {}, silent: new Promise(() => {}) })
  const done = vi.fn<(isSent: boolean) => void>()
  const opened = later<ReturnType<typeof useVoiceRecording>>()
  const setup = () => (opened.resolve(useVoiceRecording({ group: { id: 'g1' } } as never, done)), () => null)
  await renderToString(createSSRApp({ setup }))
  const voice = await opened.promise
  // Starting is asynchronous: a stop before `running` is set returns without doing anything.
  await vi.waitUntil(() => voice.recording.running)
  await voice.stopVoiceRecording()
  expect([Boolean(voice.draft.recording), done.mock.calls]).toEqual([waits, waits ? [] : [[false]]])
  voice.cancelVoiceRecording()
})
