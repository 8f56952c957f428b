/** What browsers and the web views of devices can write, best known first: the file's ending and its type. */
const formats = [
  ['m4a', 'audio/mp4'],
  ['weba', 'audio/webm'],
  ['ogg', 'audio/ogg'],
] as const

export interface Recording {
  /** Ends the recording and gives the sound. */
  stop(): Promise<File>
  /** Ends the recording and forgets the sound. */
  cancel(): void
  /** Done as soon as nothing more is heard: a call has come, the headset has gone, or the recording is over. */
  silent: Promise<unknown>
}

/** The user has not allowed the microphone, now or in the settings. */
export const isRefusal = (error: unknown) =>
  error instanceof DOMException && ['NotAllowedError', 'SecurityError'].includes(error.name)

/** Records from the microphone under the given name. Resolves when it has begun; fails when there is none. */
async function start(name: string): Promise<Recording> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const release = () => stream.getTracks().forEach((track) => track.stop())
  try {
    const [ending, type] = formats.find(([, mimeType]) => MediaRecorder.isTypeSupported(mimeType)) ?? formats[0]
    const recorder = new MediaRecorder(stream, { mimeType: type })
    const parts: Blob[] = []
    const ended = new Promise<File>((resolve) => {
      recorder.addEventListener('dataavailable', ({ data }) => parts.push(data))
      recorder.addEventListener('stop', () => resolve(new File(parts, `${name}.${ending}`, { type })))
    })
    const muted = new Promise((resolve) =>
      stream.getTracks().forEach((track) => track.addEventListener('mute', resolve)),
    )
    recorder.start()
    const end = () => {
      if (recorder.state !== 'inactive') recorder.stop()
      release()
    }
    return {
      stop() {
        end()
        return ended
      },
      cancel: end,
      silent: Promise.race([muted, ended]),
    }
  } catch (error) {
    release()
    throw error
  }
}

/** Keeps the screen on; the returned function ends that. Not every device can. */
async function keepAwake(): Promise<() => void> {
  const lock = await navigator.wakeLock?.request('screen').catch(() => undefined)
  return () => void lock?.release()
}

export const audioRecorder = { start, keepAwake }
