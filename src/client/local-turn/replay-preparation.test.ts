import { beforeEach, expect, test } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { prepareReplay } from './replay-preparation'
import { openTestAgent, type TestAgent } from './test-agent'

let agent: TestAgent
const { signal } = new AbortController()

/** Twelve turns, the first half of them with long replies. */
const messages = Array.from({ length: 24 }, (_, n): ChatMessage => {
  const isReply = n % 2 === 1
  const content = isReply && n < 12 ? `${n}`.padEnd(5000, 'x') : `message ${n}`
  return { id: `m${n}`, role: isReply ? 'assistant' : 'user', content, createdAt: '' }
})

beforeEach(async () => {
  agent = await openTestAgent(...messages)
  agent.chat.llmSessionId = 'llm-1'
  setWindow(9000)
})

const setWindow = (autoEffectiveContextWindow: number) =>
  agent.account.change({ globalSettings: { autoEffectiveContextWindow } })

const prepare = (history = messages, modelId = 'auto') =>
  prepareReplay(agent, 'chat', history, modelId, signal)

const completion = (content: string) => ({ choices: [{ message: { content } }] })

test('a history that fits after shortening goes without a summary, and is recorded', async () => {
  const replayed = await prepare()
  expect(replayed).toHaveLength(24)
  expect(replayed[1]?.content).toMatch(/^1x{1199}… \[truncated for compaction\]$/)
  expect(messages[1]?.content).toHaveLength(5000)
  expect(agent.chat.compactions).toMatchObject([{ sessionId: 'chat', strategy: 'harness-trim' }])
  expect(agent.logged).toContainEqual(
    expect.objectContaining({
      event: 'compaction-applied',
      summary: expect.stringMatching(/^harness-trim: \d+ → \d+ tokens$/),
    }),
  )
})

test('a history that is still too long begins with a summary of its old part', async () => {
  setWindow(2000)
  const [request] = [answerFetch([200, completion(' They planned a trip. ')])]
  const [summary, ...rest] = await prepare()
  expect(summary).toMatchObject({
    id: expect.stringMatching(/^compaction-/),
    role: 'user',
    content: expect.stringMatching(/\]\nThey planned a trip\.$/),
  })
  expect(rest.map(({ id }) => id)).toEqual(messages.slice(13).map(({ id }) => id))
  expect(agent.chat.compactions).toMatchObject([{ strategy: 'summary-model' }])
  expect(request[0]?.body).toMatchObject({ model: 'auto', stream: false, max_tokens: 8192 })
  expect(request[0]?.headers.get('x-orbel-scene')).toBe('compact')
})

test.each([
  ['cannot be had', 'proxy'],
  ['may not be asked for', 'direct'],
] as const)('without a summary, when it %s, the newest that fit go', async (_, mode) => {
  setWindow(4000)
  agent.account.change({ mode })
  const requests = answerFetch([500, 'Broken'])
  const replayed = await prepare()
  expect(replayed.map(({ id }) => id)).toEqual(messages.slice(6).map(({ id }) => id))
  expect(requests).toHaveLength(mode === 'proxy' ? 1 : 0)
  const withLongReplies = await prepare(messages.slice(0, 14))
  expect(withLongReplies.map(({ id }) => id)).toEqual(['m12', 'm13'])
})

test('what is too long to be summed up at once is summed up without its beginning', async () => {
  setWindow(4000)
  const [request] = [answerFetch([200, completion('A trip.')])]
  await prepare()
  const text = JSON.stringify(request[0]?.body)
  expect(text).toContain('message 6')
  expect(text).not.toContain('message 4')
})

test('a reply that goes on keeps its question, however much its tools gave', async () => {
  setWindow(4000)
  agent.account.change({ mode: 'direct' })
  const read = 'x'.repeat(9000)
  const reply: ChatMessage = {
    ...messages[23]!,
    turnOutcome: 'stopped',
    toolExecutions: [{ id: 't', toolName: 'file.read', status: 'success', result: read }],
  }
  const replayed = await prepare(messages.with(23, reply))
  expect(replayed.map(({ content }) => content.slice(0, 10))).toEqual([
    'message 22',
    'message 23',
    '<orbel-too',
  ])
})

test('many short messages, which shortening does not help, are summed up', async () => {
  setWindow(4000)
  answerFetch([200, completion('A trip.')])
  const history = Array.from({ length: 601 }, (_, n): ChatMessage => {
    return { id: `m${n}`, role: n % 2 ? 'assistant' : 'user', content: 'Why not?', createdAt: '' }
  })
  const [summary, ...rest] = await prepare(history)
  expect(summary?.id).toMatch(/^compaction-/)
  expect(rest).toEqual(history.slice(-12))
})

test('a model that cannot see reads names in place of the images sent before', async () => {
  agent.account.offerModels([{ name: 'blind', multiplier: 1, supportsVision: false }])
  const images = [{ mimeType: 'image/png', base64: 'AA', fileName: 'cat.png' }]
  const history: ChatMessage[] = [
    { id: 'm1', role: 'user', content: 'Look', createdAt: '', images },
    { id: 'm2', role: 'assistant', content: 'A cat.', createdAt: '' },
  ]
  const [seen] = await prepare(history)
  expect(seen?.images).toEqual(images)
  const [named] = await prepare(history, 'online:blind')
  expect(named).toMatchObject({ content: 'Look\n\n[Image: cat.png]', images: undefined })
})
