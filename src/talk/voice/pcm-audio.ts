/** What the recogniser wants to hear: 16,000 samples a second, each a 16-bit number. */
const SPEECH_RATE = 16_000
export const ASR_FRAME_MS = 200
const ASR_FRAME_SAMPLES = (SPEECH_RATE * ASR_FRAME_MS) / 1000

/** Each new sample is the mean of those that it stands for. */
export function resampleTo16k(block: Float32Array, rate: number): Float32Array {
  if (rate === SPEECH_RATE) return block
  const ratio = rate / SPEECH_RATE
  return Float32Array.from({ length: Math.floor(block.length / ratio) }, (_, index) => {
    const heard = block.subarray(Math.floor(index * ratio), Math.floor((index + 1) * ratio))
    return heard.length > 0 ? heard.reduce((sum, sample) => sum + sample, 0) / heard.length : 0
  })
}

export const floatToPcm16 = (block: Float32Array): Int16Array =>
  Int16Array.from(block, (sample) => {
    const limited = Math.max(-1, Math.min(1, sample))
    return limited * (limited < 0 ? 32_768 : 32_767)
  })

/** Samples that wait to be sent in frames of one length. */
export class PcmQueue {
  private blocks: Int16Array[] = []

  add(block: Int16Array): void {
    this.blocks.push(block)
  }

  /** Filled up with silence; null when nothing waits. */
  takeFrame(): Int16Array<ArrayBuffer> | null {
    if (this.blocks.length === 0) return null
    const frame = new Int16Array(ASR_FRAME_SAMPLES)
    let filled = 0
    while (filled < frame.length) {
      const block = this.blocks.shift()
      if (!block) break
      const taken = block.subarray(0, frame.length - filled)
      frame.set(taken, filled)
      filled += taken.length
      if (taken.length < block.length) this.blocks.unshift(block.subarray(taken.length))
    }
    return frame
  }
}
