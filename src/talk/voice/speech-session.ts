import { type AsrAuth, type AsrQuota, fetchAsrCredentialNative } from '@/api/speech-credentials'
import { isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'
import { openMicrophone } from './microphone-audio'
import { ASR_FRAME_MS, floatToPcm16, PcmQueue, resampleTo16k } from './pcm-audio'

const ENGINE = '16k_zh'
/** A sentence that will not change any more. */
const STABLE_SLICE = 2
const CLOSE_LIMIT_MS = 1500
/** Longer than any recognition lags behind; the user waits for it. */
const LAST_WORDS_LIMIT_MS = 1500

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
  /** Set while the last words are awaited: there won't be any more. */
  private endWait: (() => void) | undefined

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

  /** Closes the microphone, and gives the text once the last words are understood. `stop` cuts that short. */
  async finish(): Promise<string> {
    const { socket } = this
    if (this.ending.signal.aborted || socket?.readyState !== WebSocket.OPEN) return this.stop()
    this.endListening()
    for (let frame = this.audio.takeFrame(); frame; frame = this.audio.takeFrame()) {
      socket.send(frame)
    }
    socket.send(END)
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, LAST_WORDS_LIMIT_MS)
      this.endWait = () => {
        clearTimeout(timer)
        resolve()
      }
    })
    return this.stop()
  }

  /** Ends it at once and gives the text; the connection is closed in the background. */
  stop(): string {
    if (!this.ending.signal.aborted) {
      this.ending.abort()
      this.endListening()
      if (this.socket) closeInTime(this.socket, this.endWait !== undefined)
      this.endWait?.()
    }
    return this.getCurrentText()
  }

  private endListening(): void {
    clearInterval(this.sendTimer)
    this.closeMicrophone?.()
    this.closeMicrophone = undefined
    this.level = 0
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
      const fail = (error: Error) => {
        if (this.endWait) this.endWait()
        else if (isReady) this.handlers.onError(error)
        else reject(error)
      }

      socket.onerror = () => fail(new Error('ASR WebSocket error'))
      // A line that breaks tells of nothing else: from then on nobody listens.
      socket.onclose = () => fail(new Error('ASR WebSocket closed'))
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
        if (final !== 1) {
          this.applyResult(answer)
          return
        }
        // What happens after the last word is no failure.
        socket.onerror = null
        this.endWait?.()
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

const END = JSON.stringify({ type: 'end' })

/** Lets the service end the dictation itself, if it does so soon. It may have been told to already. */
function closeInTime(socket: WebSocket, isTold: boolean): void {
  socket.onmessage = null
  socket.onerror = null
  socket.onclose = null
  if (isTold || socket.readyState !== WebSocket.OPEN) {
    socket.close()
    return
  }
  socket.send(END)
  const timer = setTimeout(() => socket.close(), CLOSE_LIMIT_MS)
  socket.onclose = () => clearTimeout(timer)
}
