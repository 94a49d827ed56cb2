import { ReplyRound } from '@/client/model-call/reply-round'
import type { CompletionDelta } from '@/engine/llm/completion-delta'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { median, type Result } from './result'

const PIECE = ' a few words'
const MEASURED_PIECES = 500
const RUNS = 100
const EARLY = 1_000
const LATE = 100_000

const toolCall = (name: string, text: string): CompletionDelta => ({
  reasoning: '',
  answer: '',
  toolCalls: [{ index: 0, name, arguments: text }],
})

interface Reply {
  start: CompletionDelta
  piece: CompletionDelta
}

const TEXT: Reply = {
  start: { reasoning: 'Hm', answer: '', toolCalls: [] },
  piece: { reasoning: '', answer: PIECE, toolCalls: [] },
}

const FILE_FOR_A_TOOL: Reply = {
  start: toolCall('file_write', '{"content":"'),
  piece: toolCall('', PIECE),
}

/** What a piece of a local reply costs when the reply is long already, compared with its beginning. */
export function measureStreamedDeltas(): Result[] {
  return [
    { what: 'A piece of text after 100 KB', measured: growth(TEXT), unit: '×', limit: 2 },
    { what: 'The same of a written file', measured: growth(FILE_FOR_A_TOOL), unit: '×', limit: 2 },
  ]
}

function growth(reply: Reply): number {
  const runs = Array.from({ length: RUNS }, () => timeOneReply(reply))
  return median(runs.map(({ late }) => late)) / median(runs.map(({ early }) => early))
}

function timeOneReply({ start, piece }: Reply): { early: number; late: number } {
  const reply: ChatMessage = { id: 'r', role: 'assistant', content: '', createdAt: '' }
  let shown = 0
  const round = new ReplyRound(reply, (text) => {
    shown += text.length
  })
  round.add(start)
  let length = 0
  const timeAt = (wanted: number) => {
    for (; length < wanted; length += PIECE.length) round.add(piece)
    const begin = performance.now()
    for (let n = 0; n < MEASURED_PIECES; n++) round.add(piece)
    length += MEASURED_PIECES * PIECE.length
    return performance.now() - begin
  }
  const times = { early: timeAt(EARLY), late: timeAt(LATE) }
  round.finish()
  const { nativeCalls } = round.calls(false)
  const received = shown + (nativeCalls[0]?.function.arguments.length ?? 0)
  if (received < LATE) throw new Error('The reply lost some of its text.')
  return times
}
