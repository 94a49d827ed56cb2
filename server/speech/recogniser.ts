import type { WebSocket } from 'ws'

/** 200 ms of 16-bit samples, 16,000 a second. */
const FRAME_BYTES = 6400

/** Understands one more word, or Chinese character, with each frame of sound. */
const wordsOf = (sentence: string) => sentence.match(/\p{Script=Han}\p{P}?|\S+\s*/gu) ?? []

/** Plays a speech recognition that hears the given sentences. */
export function recognise(socket: WebSocket, sentences: string[]): void {
  const partials = sentences.flatMap((sentence) => {
    const words = wordsOf(sentence)
    return words.map((_, index) => ({
      slice_type: index === words.length - 1 ? 2 : 1,
      voice_text_str: words.slice(0, index + 1).join(''),
    }))
  })
  const answer = (message: object) => socket.send(JSON.stringify({ code: 0, ...message }))

  answer({ message: 'success' })
  socket.on('message', (data: Buffer, isBinary) => {
    if (!isBinary) {
      // The only thing that is ever said in words: the dictation has ended.
      answer({ final: 1 })
      socket.close()
    } else if (data.length !== FRAME_BYTES) {
      answer({ code: 4001, message: `A frame must hold ${FRAME_BYTES} bytes` })
      socket.close()
    } else {
      const result = partials.shift()
      if (result) answer({ result })
    }
  })
}

/** What the built-in recogniser hears, whatever is said. */

export const SPOKEN = [
  'What should I pack for a weekend in the mountains? ',
  'It may rain on Sunday, and I would like to keep the bag light.',
]

export const SPOKEN_ZH = ['周末去山里住两天，要带些什么？', '周日可能下雨，行李想尽量轻一点。']
