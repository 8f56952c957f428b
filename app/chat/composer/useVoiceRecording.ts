import { computed, onDeactivated, onScopeDispose, shallowReactive } from 'vue'
import { MimeTypeService } from '@/document/data/MimeTypeService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { VibrateService } from '@/ui/utilities/VibrateService'
import { audioRecorder, isRefusal, type Recording } from '@/device/audioRecorder'
import { deviceFiles } from '@/device/files'
import { BASE_CONFIG, Config, zvHelper } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { MessagesCacheService } from '../data/MessagesCacheService'
import { clockText } from '@/ui/utilities/clockText'
import { reportFailure } from '@/ui/modal/reportFailure'

/** Writes a recording into the device's files: there it outlives the app until it is sent. */
async function keep(file: File) {
  const path = (await deviceFiles.folders()).cache + file.name
  await deviceFiles.write(path, await file.arrayBuffer())
  return path
}

/** Records one voice message, from the call on. `done` is called when it is sent, was cancelled or couldn't begin. */
export function useVoiceRecording(groupWrapper: GroupWrapper, done: (isSent: boolean) => void) {
  const recording = shallowReactive({ running: false, recorded: false, duration: 0, streamingSrc: '' })
  let recorder: Recording | undefined
  let file: File | undefined
  let timer: ReturnType<typeof setInterval> | undefined
  let sleep = () => {}
  let isOver = false
  /** The question for the microphone pauses the app; the way back from it must not end the recording. */
  let beganPaused = false

  async function startVoiceRecord() {
    VibrateService.vibrateShort()
    try {
      const started = await audioRecorder.start(`zamvelvoicerecording_${Date.now()}`)
      if (isOver) return started.cancel()
      recorder = started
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
    const where = Config.OS.isIOS ? 'ios' : 'not_ios'
    const { appName } = BASE_CONFIG.settings
    void ZvPopupService.alert(
      t('messages.voicemessage.popover.title.no_permission'),
      t(`messages.voicemessage.popover.body.no_permission_${where}`, { appName }),
      t('common.button.ok_got_it'),
    )
  }

  function rest() {
    clearInterval(timer)
    sleep()
    recording.running = false
  }

  async function stopVoiceRecording() {
    if (!recorder || !recording.running) return
    rest()
    file = await recorder.stop()
    if (isOver) return
    if (!file.size) return cancelVoiceRecording() // stopped before there was any sound
    recording.streamingSrc = URL.createObjectURL(file)
    recording.recorded = true
  }

  async function uploadVoiceRecording() {
    if (!file) return
    const sound = file
    end({ isSent: true })
    const fileInfo = MimeTypeService.lookupFileInfo(sound.name)
    const source = zvHelper.isNativeShellPresent() ? await keep(sound).catch(() => sound) : sound
    await MessagesCacheService.sendDocumentMessage(fileInfo, source, false, true, groupWrapper)
  }

  function end({ isSent }: { isSent: boolean }) {
    if (isOver) return
    isOver = true
    rest()
    recorder?.cancel()
    URL.revokeObjectURL(recording.streamingSrc)
    done(isSent)
  }
  /** Drops the recording, if it wasn't sent. */
  const cancelVoiceRecording = () => end({ isSent: false })

  // Whoever was called away, or looks something up before sending, finds what was said.
  useResumeWhileShown('voice-recording', (reason) => {
    if (reason === 'Resume' && !beganPaused) void stopVoiceRecording()
    beganPaused = false
  })
  onDeactivated(() => (recorder ? stopVoiceRecording() : cancelVoiceRecording()))
  onScopeDispose(cancelVoiceRecording)
  void startVoiceRecord()

  const durationFormatted = computed(() => clockText(recording.duration))
  return { recording, durationFormatted, stopVoiceRecording, uploadVoiceRecording, cancelVoiceRecording }
}
