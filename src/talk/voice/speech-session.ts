import { type AsrAuth, type AsrQuota, fetchAsrCredentialNative } from '@/api/speech-credentials'
import { isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'
import { openMicrophone } from './microphone-audio'
import { ASR_FRAME_MS, floatToPcm16, PcmQueue, resampleTo16k } from './pcm-audio'

const ENGINE = '16k_zh'
/** A sentence that will not change any more. */
const STABLE_SLICE = 2
const CLOSE_LIMIT_MS = 1500

interface SpeechHandlers {
  /** All that was understood so far. */
  onPartial: (text: string) => void
  onCredentialIssued: (quota: AsrQuota | undefined) => void
  onMicRequestPending: (isPending: boolean) => void
  /** From now on the user is heard. */
  onStarted: () => void
  /** What goes wrong after that; earlier failures are those of `start`. */
  onError: (error: Error) => void
}

/** One dictation: from the microphone to the speech recognition, whose text comes back. */
export class StreamingAsrSession {
  private readonly audio = new PcmQueue()
  private readonly ending = new AbortController()
  private socket: WebSocket | undefined
  private sendTimer: ReturnType<typeof setInterval> | undefined
  private closeMicrophone: (() => void) | undefined
  private level = 0
  private stableText = ''
  private unstableText = ''

  constructor(
    private readonly auth: AsrAuth,
    private readonly handlers: SpeechHandlers,
  ) {}

  /** Resolves when the user is heard, or when `stop` came first. */
  async start(): Promise<void> {
    const { signal } = this.ending
    try {
      const credential = await fetchAsrCredentialNative(this.auth, { engineModelType: ENGINE })
      this.handlers.onCredentialIssued(credential.asr)
      if (!signal.aborted) await this.openSocket(credential.url)
      if (!signal.aborted) await this.startMic()
      if (!signal.aborted) this.handlers.onStarted()
    } catch (error) {
      this.stop()
      throw error
    }
  }

  /** Ends it at once and gives the text; the connection is closed in the background. */
  stop(): string {
    if (!this.ending.signal.aborted) {
      this.ending.abort()
      clearInterval(this.sendTimer)
      this.closeMicrophone?.()
      this.level = 0
      if (this.socket) closeInTime(this.socket)
    }
    return this.getCurrentText()
  }

  getCurrentText(): string {
    return (this.stableText + this.unstableText).trim()
  }

  /** How loud it is, from 0 to 1. */
  getMicLevel(): number {
    return this.level
  }

  /** Resolves when the service is ready to listen. */
  private openSocket(url: string): Promise<void> {
    return new Promise((resolve, reject) => {
      this.ending.signal.addEventListener('abort', () => resolve())
      const socket = new WebSocket(url)
      this.socket = socket
      let isReady = false
      const fail = (error: Error) => (isReady ? this.handlers.onError(error) : reject(error))

      socket.onerror = () => fail(new Error('ASR WebSocket error'))
      socket.onclose = () => {
        if (!isReady) fail(new Error('ASR WebSocket closed before handshake'))
      }
      socket.onmessage = ({ data }) => {
        const answer = parseJson(String(data))
        if (!isRecord(answer)) return
        const { code, message, final } = answer
        if (typeof code === 'number' && code !== 0) {
          return fail(new Error(message ? String(message) : `ASR error ${code}`))
        }
        if (!isReady) {
          isReady = true
          this.beginSending(socket)
          resolve()
        }
        // What happens after the last word is no failure.
        if (final === 1) socket.onerror = null
        else this.applyResult(answer)
      }
    })
  }

  private applyResult({ result }: JsonObject): void {
    if (!isRecord(result) || typeof result.voice_text_str !== 'string') return
    const isStable = result.slice_type === STABLE_SLICE
    if (isStable) this.stableText += result.voice_text_str
    this.unstableText = isStable ? '' : result.voice_text_str
    this.handlers.onPartial(this.getCurrentText())
  }

  private beginSending(socket: WebSocket): void {
    this.sendTimer = setInterval(() => {
      const frame = socket.readyState === WebSocket.OPEN && this.audio.takeFrame()
      if (frame) socket.send(frame)
    }, ASR_FRAME_MS)
  }

  private async startMic(): Promise<void> {
    const close = await openMicrophone({
      onRequestPending: this.handlers.onMicRequestPending,
      onSamples: (block, rate) => {
        const loudness = block.reduce((sum, sample) => sum + Math.abs(sample), 0) / block.length
        this.level = Math.min(1, 4 * loudness)
        this.audio.add(floatToPcm16(resampleTo16k(block, rate)))
      },
    })
    if (this.ending.signal.aborted) close()
    else this.closeMicrophone = close
  }
}

/** Lets the service end the dictation itself, if it does so soon. */
function closeInTime(socket: WebSocket): void {
  socket.onmessage = null
  socket.onerror = null
  socket.onclose = null
  if (socket.readyState !== WebSocket.OPEN) {
    socket.close()
    return
  }
  socket.send(JSON.stringify({ type: 'end' }))
  const timer = setTimeout(() => socket.close(), CLOSE_LIMIT_MS)
  socket.onclose = () => clearTimeout(timer)
}
