const BLOCK_SAMPLES = 4096

/** Runs beside the page, so that no busy screen swallows a word. */
const CAPTURE_SCRIPT = `
registerProcessor('capture', class extends AudioWorkletProcessor {
  block = new Float32Array(${BLOCK_SAMPLES})
  filled = 0

  process([[channel]]) {
    if (!channel) return true
    this.block.set(channel, this.filled)
    this.filled += channel.length
    if (this.filled >= this.block.length) {
      this.port.postMessage(this.block)
      this.filled = 0
    }
    return true
  }
})`

/** A node that hands over the sound that flows into it, block by block. */
export async function createCaptureNode(
  context: AudioContext,
  onSamples: (block: Float32Array) => void,
): Promise<AudioWorkletNode> {
  const url = URL.createObjectURL(new Blob([CAPTURE_SCRIPT], { type: 'text/javascript' }))
  try {
    await context.audioWorklet.addModule(url)
  } finally {
    URL.revokeObjectURL(url)
  }
  const node = new AudioWorkletNode(context, 'capture', { numberOfOutputs: 0 })
  node.port.onmessage = ({ data }) => onSamples(data)
  return node
}
