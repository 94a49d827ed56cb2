import { beforeEach, expect, test, vi } from 'vitest'
import { WRITTEN_SINCE } from '@/engine/free-chat/reply-debt'
import { STOPPED } from '@/engine/replay/format'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { sessionRewindMembers } from '../chat-actions/session-rewind'
import { runRoundTools } from '../local-tools/local-tools'
import type { SendChatOptions, SendChatRequest } from '../turns/send-chat'
import type { LocalTurn } from './local-reply'
import { openTestAgent, type TestAgent } from './test-agent'
import { localSend } from './turn-start'

let agent: TestAgent
const startTurn = vi.fn<(turn: LocalTurn) => void>()

const image = { mimeType: 'image/png', base64: 'AAAA' }

beforeEach(async () => {
  startTurn.mockReset()
  agent = await openTestAgent()
  agent.account.offerModels([{ name: 'online:blind', multiplier: 1, supportsVision: false }])
})

const send = (request: Partial<SendChatRequest> = {}, options?: SendChatOptions) =>
  localSend(agent, startTurn)({ sessionId: 'chat', content: 'Hi', ...request }, options)

const startedTurn = () => startTurn.mock.lastCall?.[0] as LocalTurn
const endTurn = () => agent.turns.endLocal(startedTurn().token)

test('a message and its empty reply are there when the turn begins', async () => {
  const result = await send({ content: ' Hi ', modelId: 'online:m1' })
  const [message, reply] = agent.chat.messages
  expect(message).toMatchObject({ role: 'user', content: ' Hi ' })
  expect(reply).toMatchObject({ content: '', replyToMessageIds: [message?.id] })
  expect(result).toMatchObject({ assistantMessageId: reply?.id, session: { id: 'chat' } })
  expect(agent.chat.modelId).toBe('online:m1')
  expect(startedTurn().reply.now).toBe(reply)
  expect(startedTurn()).toMatchObject({
    wireModelId: 'm1',
    token: { streamId: result.streamId },
  })

  endTurn()
  agent.freeChat.isOn.mockReturnValue(false)
  await send({ modelId: 'online:auto' })
  expect(agent.chat.messages.at(-1)).not.toHaveProperty('replyToMessageIds')
  expect(startedTurn().wireModelId).toBe('auto')
})

test.each([
  ['New Chat', { content: ` ${'x'.repeat(60)}` }, 'x'.repeat(48)],
  ['', { content: `${'x'.repeat(47)}😀` }, 'x'.repeat(47)],
  ['New chat', { content: '', images: [{ ...image, fileName: 'cat.png' }] }, 'cat.png'],
  ['New Chat', { content: ' ', images: [image] }, 'Image'],
  ['Mine', { content: 'Hi' }, 'Mine'],
])('a chat named "%s" is called after its first message', async (title, request, expected) => {
  agent.chat.title = title
  await send(request)
  expect(agent.chat.title).toBe(expected)
  endTurn()
  await send({ content: 'More' })
  expect(agent.chat.title).toBe(expected)
})

test.each<[string, Partial<SendChatRequest>, SendChatOptions?]>([
  ['Session not found', { sessionId: 'gone' }],
  ['A message is required.', { content: ' ' }],
  ['当前模型不支持图片，请切换模型后重试', { images: [image], modelId: 'online:blind' }],
  ['This response cannot be continued.', {}, { continueAssistantMessageId: 'whole' }],
  ['This response cannot be continued.', {}, { continueAssistantMessageId: 'gone' }],
])('refused without a new message: %s', async (message, request, options) => {
  const whole = { id: 'whole', role: 'assistant', turnOutcome: 'complete' } as ChatMessage
  agent.chat.messages = [whole]
  await expect(send(request, options)).rejects.toThrow(message)
  expect(agent.chat.messages).toEqual([whole])
})

test('a failed reply goes on in its own row, as if it had not failed', async () => {
  const reply = {
    ...{ id: 'failed', role: 'assistant', content: 'Half', createdAt: '' },
    toolExecutions: [{ id: 't', toolName: 'x', status: 'running' }],
  } as ChatMessage
  const failure = { turnOutcome: 'error', finishTime: 'now', streamError: 'Oh' } as const
  const failed = { ...reply, ...failure }
  agent.chat.messages = [failed]
  const goOn = () => send({ content: '' }, { continueAssistantMessageId: 'failed' })

  agent.account.change({ litellmUrl: null })
  await expect(goOn()).rejects.toThrow()
  expect(agent.chat.messages).toEqual([{ ...reply, ...failure }])

  agent.account.change({ litellmUrl: 'https://proxy' })
  await goOn()
  const error = 'Interrupted before completion.'
  const toolExecutions = [{ id: 't', toolName: 'x', status: 'error', error }]
  expect(agent.chat.messages).toEqual([{ ...reply, toolExecutions }])
  expect(startedTurn().reply.now).toBe(agent.chat.messages[0])
})

test('a refused turn leaves the chat as it was, and a running one is left alone', async () => {
  agent.account.change({ litellmUrl: null })
  await expect(send()).rejects.toThrow('Not authenticated — missing LLM credentials')
  expect(agent.chat.messages).toEqual([])
  const running = agent.turns.beginLocal('chat', 's')!
  await expect(send()).rejects.toThrow('A response is already in progress for this chat.')
  expect(agent.turns.isOver(running)).toBe(false)
})

test('who writes on need not wait until a long chat has been summed up for the model', async () => {
  const long = Array.from({ length: 24 }, (_, n): ChatMessage => {
    const role = n % 2 ? 'assistant' : 'user'
    return { id: `m${n}`, role, content: 'x'.repeat(5000), createdAt: '', turnOutcome: 'complete' }
  })
  agent.chat.messages = long
  agent.chat.llmSessionId = 'llm-1'
  agent.account.change({ globalSettings: { autoEffectiveContextWindow: 2000 } })
  const sumUp = vi.fn(() => new Promise<Response>(() => {}))
  vi.stubGlobal('fetch', sumUp)
  void send()
  await expect.poll(() => sumUp).toHaveBeenCalled()
  await agent.turns.sendInOrder('chat', async () => undefined)
  expect(startTurn).not.toHaveBeenCalled()
})

test('a late answer is to its message alone, and knows what the user has written since', async () => {
  const said = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
    id,
    role: 'user',
    content: id,
    createdAt: '',
    ...fields,
  })
  const answerTo = (id: string, fields: Partial<ChatMessage> = { turnOutcome: 'complete' }) =>
    said(`re-${id}`, { role: 'assistant', replyToMessageIds: [id], ...fields })
  const stopped = answerTo('0', { content: '', turnOutcome: 'stopped', finishTime: '2026-01-01' })
  agent.chat.messages = [said('0'), stopped, said('a'), said('b'), said('c'), answerTo('a')]
  await send({ content: '' }, { repayReplyToIds: ['b'] })
  const [, ...history] = startedTurn().messages
  expect(history.map(({ content }) => content).filter(Boolean)).toEqual([
    '0',
    STOPPED,
    'a',
    're-a',
    `b\n\n${WRITTEN_SINCE}\nc]`,
  ])
})

test('for a message that was written anew, the model learns what the lost replies have changed', async () => {
  const prompt = () => startedTurn().messages[0]?.content
  const callTool = (name: string, args: object) => {
    const call = { name, arguments: JSON.stringify({ path: 'Toast.md', isVault: true, ...args }) }
    const nativeCalls = [{ id: 'w', type: 'function' as const, function: call }]
    return runRoundTools(agent, startedTurn().token, {
      nativeCalls,
      markerCalls: [],
      answerText: '',
    })
  }
  await send()
  await callTool('file_write', { content: 'A short toast' })
  await callTool('file_write', { content: 'A draft', isVault: false })
  endTurn()
  await send({ content: 'Shorter' })
  expect(prompt()).not.toContain('Toast.md')
  await callTool('file_edit', { passage: 'A short toast', text: 'Toast' })
  endTurn()
  const { truncateSessionLocal } = sessionRewindMembers(agent)
  await truncateSessionLocal('chat', agent.chat.messages[2]!.id)
  await send({ content: 'Shorten it, but keep the joke' })
  expect(prompt()).toContain('to these files still stands: vault/Toast.md. If')
  endTurn()
  await truncateSessionLocal('chat', agent.chat.messages[0]!.id)
  await send({ content: 'A toast with a joke' })
  expect(prompt()).toContain(
    'still stands: workspace/Toast.md, vault/Toast.md (call file_restore 2 times). If',
  )
})

test('nobody is sent to cloud chats who has none, nor to what comes with them', async () => {
  await send()
  expect(startedTurn().messages[0]?.content).toMatch(/"Reminders".+"Cloud chat"/s)
  endTurn()
  agent.account.change({ mode: 'direct', liteLlmKey: 'key' })
  await send()
  expect(startedTurn().messages[0]?.content).not.toMatch(/"Reminders"|"Cloud chat"/)
})

test('the model learns of the tools that there are', async () => {
  await send()
  const [prompt] = startedTurn().messages
  expect(prompt?.content).toContain('Directory: workspace/sessions/chat\n')
  expect(prompt?.content).not.toContain('Remote MCP Server Skills')
  expect(startedTurn().tools.map((tool) => tool.function.name)).toEqual([
    'time.now',
    'ask.user',
    'file_write',
    'file_edit',
    'file_read',
    'file_list',
    'file_search',
    'file_delete',
    'file_restore',
  ])

  const properties = { q: { description: 'What' }, n: { type: 'number' } }
  endTurn()
  agent.mcpClient.getTools.mockReturnValue([
    { name: 'search', description: 'Finds', inputSchema: { properties, required: ['q'] } },
  ])
  await send()
  expect(startedTurn().messages[0]?.content).toContain(
    '\n- search: Finds\n  Arguments: q (required): What, n (optional): number',
  )
  expect(startedTurn().tools.at(-1)?.function).toMatchObject({ parameters: { properties } })
})

test('what becomes of images on their way to the model is logged', async () => {
  await send({ images: [image, { ...image, base64: '' }] })
  expect(agent.logged).toContainEqual(
    expect.objectContaining({
      event: 'chat-prepared',
      messageId: agent.chat.messages[0]?.id,
      summary: 'Chat request prepared (2 stored image(s) → 1 API image part(s))',
    }),
  )
})
