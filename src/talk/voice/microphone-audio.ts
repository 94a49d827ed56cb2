import { createCaptureNode } from './capture-worklet'

interface MicrophoneHandlers {
  /** Whether the user is being asked for the permission. */
  onRequestPending: (isPending: boolean) => void
  onSamples: (block: Float32Array, rate: number) => void
}

/** Without a device to play sound on, Firefox hears none either, and says nothing of it. */
const SILENCE_MS = 1500

const after = (ms: number) => new Promise<false>((end) => setTimeout(end, ms, false))

/** Resolves to the function that lets go of the microphone. */
export async function openMicrophone(handlers: MicrophoneHandlers): Promise<() => void> {
  if (!navigator.mediaDevices?.getUserMedia) throw new Error('Microphone API unavailable')
  const stream = await requestStream(handlers)
  const context = new AudioContext()
  const close = () => {
    for (const track of stream.getTracks()) track.stop()
    void context.close()
  }
  try {
    const isRunning = context.resume().then(() => true)
    const capture = await createCaptureNode(context, (block) =>
      handlers.onSamples(block, context.sampleRate),
    )
    context.createMediaStreamSource(stream).connect(capture)
    if (!(await Promise.race([isRunning, after(SILENCE_MS)]))) {
      throw new DOMException('Nothing can be heard', 'NotFoundError')
    }
    return close
  } catch (error) {
    close()
    throw error
  }
}

async function requestStream({ onRequestPending }: MicrophoneHandlers): Promise<MediaStream> {
  onRequestPending(true)
  try {
    return await navigator.mediaDevices.getUserMedia({
      audio: {
        channelCount: 1,
        echoCancellation: true,
        noiseSuppression: true,
        autoGainControl: true,
      },
    })
  } finally {
    onRequestPending(false)
  }
}
