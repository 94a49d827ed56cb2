import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { readCompletionStream } from './completion-stream'
import { ReplyRound } from './reply-round'

const line = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ delta, finish_reason }] })}\n\n`

/** Has a reply written from these pieces of a stream; resolves to the reply and what was shown. */
async function write(pieces: (string | Uint8Array)[], content = '') {
  const reply: ChatMessage = { id: 'r', role: 'assistant', content, createdAt: '' }
  const shown: unknown[] = []
  const round = new ReplyRound(reply, (text, tools) => {
    shown.push(tools ?? text)
    reply.content += text
    reply.toolExecutions = tools ?? reply.toolExecutions
  })
  const encoder = new TextEncoder()
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) {
        controller.enqueue(typeof piece === 'string' ? encoder.encode(piece) : piece)
      }
      controller.close()
    },
  })
  const { isTruncated } = await readCompletionStream(body, round.add, () => {})
  round.finish()
  reply.rawContent = round.rawText
  return { reply, shown, round, isTruncated }
}

test('reasoning stands in think tags, however the stream is cut into pieces', async () => {
  const stream = [
    line({ reasoning_content: 'Hm, ', content: null }),
    line({ reasoning: '好的' }),
    ': a comment\ndata: {broken\n\ndata: {}\n\n',
    line({ content: 'A long enough answer to be shown in more than one piece.' }),
    line({}, 'stop'),
  ].join('')
  const whole = await write([stream])
  expect(whole.reply).toMatchObject({
    content: '<think>Hm, 好的</think>A long enough answer to be shown in more than one piece.',
    rawContent: 'Hm, 好的A long enough answer to be shown in more than one piece.',
  })
  const bytes = Array.from(new TextEncoder().encode(stream), (byte) => Uint8Array.of(byte))
  const cut = await write(bytes)
  expect(cut.reply).toEqual(whole.reply)
  expect(cut.shown).toEqual(whole.shown)
})

test('a reply that ended in its reasoning goes on there', async () => {
  const { reply } = await write([line({ reasoning: ' and more' }), 'data: [DONE]'], '<think>Some')
  expect(reply.content).toBe('<think>Some and more')
})

test.each(['', '<think>Begun before: '])(
  'what a model only thinks is no order, after "%s"',
  async (before) => {
    const thought =
      'It says ```md:a.md\nMine\n``` and <orbel-tool name="file.write">{}</orbel-tool>'
    const { round } = await write(
      [line({ reasoning: thought }), line({ content: 'No.' }, 'stop')],
      before,
    )
    expect(round.calls(false)).toEqual({ nativeCalls: [], markerCalls: [], answerText: 'No.' })
  },
)

test.each([
  ['length', true],
  ['max_tokens', true],
  ['tool_calls', false],
])('an answer that ends with "%s"', async (reason, isTruncated) => {
  expect((await write([line({ content: 'Hi' }, reason).replace(': ', ':')])).isTruncated).toBe(
    isTruncated,
  )
})

test.each([
  [line({ content: 'Hi' }), 'The model stream disconnected prematurely', undefined],
  [line({}, 'content_filter'), "provider's content moderation", 'CONTENT_FILTERED'],
  ['data: {"error":"Too busy"}', 'Too busy', undefined],
  ['data: {"error":{"message":"No credits","code":"C1"}}\n', 'No credits', 'C1'],
  ['data: {"error":{"status":5}}\n', '{"status":5}', undefined],
])('the stream %j fails', async (stream, message, errorCode) => {
  await expect(write([stream])).rejects.toMatchObject({
    message: expect.stringContaining(message),
    ...(errorCode && { context: { errorCode } }),
  })
})

const call = (index: number, piece: object, id?: string) =>
  line({ tool_calls: [{ index, id, function: piece }] })

test('the words before a call are shown before what it writes has arrived', async () => {
  const pieces = [line({ content: 'I write it.' }), call(0, { name: 'file_write' })]
  const { shown } = await write([...pieces, line({}, 'tool_calls')])
  expect(shown).toEqual(['I write it.', [expect.objectContaining({ toolName: 'file_write' })]])
})

test('calls are shown while they stream, and handed over whole in their order', async () => {
  const marker = '<orbel-tool>{"name":"file.list"}</orbel-tool>'
  const { reply, shown, round } = await write([
    call(1, { name: 'time.now' }, 'c1'),
    call(0, { name: 'file_', arguments: '{"content":"' }),
    call(0, { name: 'write', arguments: 'x'.repeat(2000) }, 'c0'),
    call(0, { arguments: '","path":"a.md' }),
    call(0, { arguments: '"}' }),
    call(1, { arguments: '' }),
    line({ content: `${marker}Done` }, 'tool_calls'),
  ])
  expect(round.calls(false)).toEqual({
    nativeCalls: [
      {
        id: 'c0',
        type: 'function',
        function: {
          name: 'file_write',
          arguments: `{"content":"${'x'.repeat(2000)}","path":"a.md"}`,
        },
      },
      { id: 'c1', type: 'function', function: { name: 'time.now', arguments: '{}' } },
    ],
    markerCalls: [{ marker, name: 'file.list', arguments: {} }],
    answerText: 'Done',
  })
  expect(reply.toolExecutions).toMatchObject([
    { id: 'live-file_write', status: 'running', summary: 'Writing a.md… (2.0 KB)' },
    { id: 'live-time.now', status: 'running', summary: 'Executing time.now…' },
  ])
  const summaries = shown.map((tools) => Array.isArray(tools) && tools[0].summary)
  expect(summaries).toContain('Generating file… (2.0 KB)')
  expect(summaries.filter((summary) => summary === 'Writing a.md… (2.0 KB)')).toHaveLength(1)
})
