/**
 * What a streamed piece of a local reply costs, early and late in the reply. Run it with
 * `npx tsx tests/bench/streamed-delta.ts`; it fails when late pieces cost more than twice as much.
 */

import type { CompletionDelta } from '@/client/local-turn/completion-stream'
import { ReplyRound } from '@/client/local-turn/reply-round'
import type { ChatMessage } from '@/foundation/records/chat-records'

const PIECE = ' a few words'
const MEASURED_PIECES = 500
const RUNS = 100
const EARLY = 1_000
const LATE = 100_000
const WORST_RATIO = 2

const toolCall = (name: string, text: string): CompletionDelta => ({
  reasoning: '',
  answer: '',
  toolCalls: [{ index: 0, name, arguments: text }],
})

const KINDS: Record<string, { start: CompletionDelta; piece: CompletionDelta }> = {
  text: {
    start: { reasoning: 'Hm', answer: '', toolCalls: [] },
    piece: { reasoning: '', answer: PIECE, toolCalls: [] },
  },
  'a file for a tool': {
    start: toolCall('file_write', '{"content":"'),
    piece: toolCall('', PIECE),
  },
}

const median = (numbers: number[]) => numbers.sort((a, b) => a - b)[numbers.length >> 1] ?? 0

/** The microseconds for one piece when the reply has reached each of the lengths. */
function timeOneReply({ start, piece }: (typeof KINDS)[string], lengths: number[]): number[] {
  const reply: ChatMessage = { id: 'r', role: 'assistant', content: '', createdAt: '' }
  let shown = 0
  const round = new ReplyRound(reply, (text) => {
    shown += text.length
  })
  round.add(start)
  let length = 0
  const times = lengths.map((wanted) => {
    for (; length < wanted; length += PIECE.length) round.add(piece)
    const begin = performance.now()
    for (let n = 0; n < MEASURED_PIECES; n++) round.add(piece)
    length += MEASURED_PIECES * PIECE.length
    return ((performance.now() - begin) * 1000) / MEASURED_PIECES
  })
  round.finish()
  const { nativeCalls } = round.calls()
  const received = shown + (nativeCalls[0]?.arguments.length ?? 0)
  if (received < LATE) throw new Error('The reply lost some of its text.')
  return times
}

for (const [name, kind] of Object.entries(KINDS)) {
  const runs = Array.from({ length: RUNS }, () => timeOneReply(kind, [EARLY, LATE]))
  const early = median(runs.map(([time = 0]) => time))
  const late = median(runs.map(([, time = 0]) => time))
  const ratio = late / early
  console.log(
    `A piece of ${name}: ${early.toFixed(2)} µs after 1 KB, ${late.toFixed(2)} µs after 100 KB, ` +
      `${ratio.toFixed(2)} times as much`,
  )
  if (ratio > WORST_RATIO) process.exitCode = 1
}
