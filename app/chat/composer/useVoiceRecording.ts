import { computed, onDeactivated, onScopeDispose, shallowReactive } from 'vue'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import * as keptFiles from '@/document/upload/keptFiles'
import { vibrateShort } from '@/device/haptics'
import { audioRecorder, isRefusal, type Recording } from '@/device/audioRecorder'
import { Config } from '@/shell/config'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { clockText } from '@/ui/utilities/clockText'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellNoAccess } from '@/ui/modal/tellNoAccess'
import * as messageDrafts from './messageDrafts'

/**
 * Records one voice message, from the call on. It waits in the draft of its chat until it is sent or deleted, as written words
 * do: also when another chat opens, or the app ends. `done` is called when it is sent, was cancelled or couldn't begin.
 */
export function useVoiceRecording(groupWrapper: GroupWrapper, done: (isSent: boolean) => void) {
  const draft = messageDrafts.draftOf(groupWrapper.group.id)
  const recording = shallowReactive({ running: false, duration: 0 })
  let recorder: Recording | undefined
  let timer: ReturnType<typeof setInterval> | undefined
  let sleep = () => {}
  let isOver = false
  /** The question for the microphone pauses the app; the way back from it must not end the recording. */
  let beganPaused = false

  async function startVoiceRecord() {
    vibrateShort()
    try {
      const started = await audioRecorder.start(`zamvelvoicerecording_${Date.now()}`)
      if (isOver) return started.cancel()
      recorder = started
      void started.silent.then(stopVoiceRecording) // else people would go on speaking to nobody
    } catch (error) {
      if (!isOver) tellFailure(error)
      return cancelVoiceRecording()
    }
    beganPaused = ZvUpdateService.isPaused()
    recording.running = true
    timer = setInterval(tick, 1000)
    const awake = await audioRecorder.keepAwake()
    if (recording.running) sleep = awake
    else awake()
  }

  function tick() {
    recording.duration++
    // The way back to the app ends at its screen lock: the microphone would stay on behind that.
    if (!Config.IsBuildTargetBrowser && ZvUpdateService.isPaused() && !beganPaused) void stopVoiceRecording()
  }

  function tellFailure(error: unknown) {
    if (!isRefusal(error)) {
      return reportFailure(error, 'MessagesController: Error recording a voice message', { tell: true })
    }
    tellNoAccess('microphone')
  }

  function rest() {
    clearInterval(timer)
    sleep()
    recording.running = false
  }

  async function stopVoiceRecording() {
    if (!recorder || !recording.running) return
    rest()
    const file = await recorder.stop()
    if (isOver) return
    if (!file.size) return cancelVoiceRecording() // stopped before there was any sound
    draft.recording = { filename: file.name, keptAs: keptFiles.keep(file) }
    messageDrafts.save()
  }

  async function uploadVoiceRecording() {
    const sound = await keptFiles.get(draft.recording!).catch(() => undefined)
    if (isOver) return
    if (!sound) return cancelVoiceRecording() // the user has been told
    const fileInfo = MimeTypeService.lookupFileInfo(sound.name)
    const sending = MessagesCacheService.sendDocumentMessage(fileInfo, sound, false, true, groupWrapper)
    end({ isSent: true }) // the message has it now
    await sending
  }

  function end({ isSent }: { isSent: boolean }) {
    if (isOver) return
    isOver = true
    rest()
    recorder?.cancel()
    delete draft.recording
    messageDrafts.save()
    void keptFiles.dropForgotten()
    done(isSent)
  }
  /** Drops the recording, if it wasn't sent. */
  const cancelVoiceRecording = () => end({ isSent: false })

  // Whoever was called away, or looks something up before sending, finds what was said.
  useResumeWhileShown('voice-recording', (reason) => {
    if (reason === 'Resume' && !beganPaused) void stopVoiceRecording()
    beganPaused = false
  })
  const leave = () => (recorder || draft.recording ? stopVoiceRecording() : cancelVoiceRecording())
  onDeactivated(leave)
  onScopeDispose(leave)
  if (!draft.recording) void startVoiceRecord()

  const durationFormatted = computed(() => clockText(recording.duration))
  const streamingSrc = computed(() => draft.recording && keptFiles.addressOf(draft.recording.keptAs))
  return {
    draft,
    recording,
    durationFormatted,
    streamingSrc,
    stopVoiceRecording,
    uploadVoiceRecording,
    cancelVoiceRecording,
  }
}
