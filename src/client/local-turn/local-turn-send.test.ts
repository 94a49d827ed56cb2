import { beforeEach, expect, test, vi } from 'vitest'
import type { McpTool } from '@/engine/mcp-client'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import type { SendChatOptions, SendChatRequest } from '../turns/send-records'
import { localTurnSendMembers } from './local-turn-send'
import type { LocalTurn } from './turn-records'

let client: Parameters<typeof localTurnSendMembers>[0]
let session: ChatSession
let serverTools: McpTool[]
let isBusy: boolean
let isFreeChat: boolean

const image = { mimeType: 'image/png', base64: 'AAAA' }

beforeEach(() => {
  serverTools = []
  isBusy = false
  isFreeChat = true
  session = { id: 'chat', title: 'New Chat', messages: [] as ChatMessage[] } as ChatSession
  client = {
    authState: { litellmUrl: 'https://proxy' },
    ensureSessionWorkspace: async () => {},
    mcpClient: { getTools: () => serverTools },
    _appendHarnessEvent: vi.fn(),
    _availableModels: [{ name: 'online:blind', multiplier: 1, supportsVision: false }],
    _ensureFreeChatFlag: () => {},
    _enterLocalTurn: (sessionId: string, streamId: string) =>
      isBusy ? null : { sessionId, streamId, abort: new AbortController() },
    _generateSessionTitleInBackground: vi.fn(),
    _hydrateSessions: async () => {},
    _isFreeChatEnabled: () => isFreeChat,
    _isLocalTurnOver: () => false,
    _leaveLocalTurn: vi.fn(),
    _llmApiKey: () => 'key',
    _loadChatSettings: () => normalizeChatSettings(),
    _persistSessions: () => true,
    _prepareReplayMessagesForApi: async (_: string, messages: ChatMessage[]) => messages,
    _runLocalTurn: vi.fn(async () => {}),
    _requireSession(id: string) {
      if (id !== 'chat') throw new Error('Session not found')
      return session
    },
    _toSessionDetail: (record: ChatSession) => record,
    _whenPersisted: async () => {},
  } as unknown as typeof client
})

const send = (request: Partial<SendChatRequest> = {}, options?: SendChatOptions) =>
  localTurnSendMembers(client).sendChat({ sessionId: 'chat', content: 'Hi', ...request }, options)

const startedTurn = () => vi.mocked(client._runLocalTurn).mock.lastCall?.[0] as LocalTurn

test('a message and its empty reply are there when the turn begins', async () => {
  client._whenPersisted = async () => expect(client._runLocalTurn).not.toHaveBeenCalled()
  const result = await send({ content: ' Hi ', modelId: 'online:m1' })
  const [message, reply] = session.messages
  expect(message).toMatchObject({ role: 'user', content: ' Hi ' })
  expect(reply).toMatchObject({ content: '', replyToMessageIds: [message?.id] })
  expect(result).toMatchObject({ assistantMessageId: reply?.id, session })
  expect(session.modelId).toBe('online:m1')
  expect(startedTurn().reply.now).toBe(reply)
  expect(startedTurn()).toMatchObject({
    wireModelId: 'm1',
    token: { streamId: result.streamId },
  })

  client._whenPersisted = async () => {}
  isFreeChat = false
  await send({ modelId: 'online:auto' })
  expect(session.messages.at(-1)).not.toHaveProperty('replyToMessageIds')
  expect(startedTurn().wireModelId).toBe('auto')
})

test.each([
  ['New Chat', { content: ` ${'x'.repeat(60)}` }, 'x'.repeat(48)],
  ['', { content: `${'x'.repeat(47)}😀` }, 'x'.repeat(47)],
  ['New chat', { content: '', images: [{ ...image, fileName: 'cat.png' }] }, 'cat.png'],
  ['New Chat', { content: ' ', images: [image] }, 'Image'],
  ['Mine', { content: 'Hi' }, 'Mine'],
])('a chat named "%s" is called after its first message', async (title, request, expected) => {
  session.title = title
  await send(request)
  expect(session.title).toBe(expected)
  await send({ content: 'More' })
  expect(session.title).toBe(expected)
  expect(client._generateSessionTitleInBackground).toHaveBeenCalledTimes(title === 'Mine' ? 0 : 1)
})

test.each<[string, Partial<SendChatRequest>, SendChatOptions?]>([
  ['Session not found', { sessionId: 'gone' }],
  ['A message is required.', { content: ' ' }],
  ['当前模型不支持图片，请切换模型后重试', { images: [image], modelId: 'online:blind' }],
  ['This response cannot be continued.', {}, { continueAssistantMessageId: 'whole' }],
  ['This response cannot be continued.', {}, { continueAssistantMessageId: 'gone' }],
])('refused without a new message: %s', async (message, request, options) => {
  const whole = { id: 'whole', role: 'assistant', turnOutcome: 'complete' } as ChatMessage
  session.messages = [whole]
  await expect(send(request, options)).rejects.toThrow(message)
  expect(session.messages).toEqual([whole])
})

test('a failed reply goes on in its own row, as if it had not failed', async () => {
  const reply = {
    ...{ id: 'failed', role: 'assistant', content: 'Half', createdAt: '' },
    toolExecutions: [{ id: 't', toolName: 'x', status: 'running' }],
  } as ChatMessage
  const failure = { turnOutcome: 'error', finishTime: 'now', streamError: 'Oh' } as const
  const failed = { ...reply, ...failure }
  session.messages = [failed]
  const goOn = () => send({ content: '' }, { continueAssistantMessageId: 'failed' })

  client.authState = { ...client.authState, litellmUrl: null }
  await expect(goOn()).rejects.toThrow()
  expect(session.messages).toEqual([{ ...reply, ...failure }])

  client.authState = { ...client.authState, litellmUrl: 'https://proxy' }
  await goOn()
  const error = 'Interrupted before completion.'
  const toolExecutions = [{ id: 't', toolName: 'x', status: 'error', error }]
  expect(session.messages).toEqual([{ ...reply, toolExecutions }])
  expect(startedTurn().reply.now).toBe(session.messages[0])
})

test('a refused turn leaves the chat as it was, and a running one is left alone', async () => {
  client.authState = { ...client.authState, litellmUrl: null }
  await expect(send()).rejects.toThrow('Not authenticated — missing LLM credentials')
  expect(session.messages).toEqual([])
  expect(client._leaveLocalTurn).toHaveBeenCalledTimes(1)
  isBusy = true
  await expect(send()).rejects.toThrow('A response is already in progress for this chat.')
  expect(client._leaveLocalTurn).toHaveBeenCalledTimes(1)
})

test('a late answer is based on its message alone, not on others that still wait', async () => {
  const said = (id: string, fields: Partial<ChatMessage> = {}): ChatMessage => ({
    id,
    role: 'user',
    content: id,
    createdAt: '',
    ...fields,
  })
  const answerTo = (id: string) =>
    said(`re-${id}`, { role: 'assistant', turnOutcome: 'complete', replyToMessageIds: [id] })
  session.messages = [said('a'), said('b'), said('c'), answerTo('a')]
  await send({ content: '' }, { repayReplyToIds: ['b'] })
  const [, ...history] = startedTurn().messages
  expect(history.map(({ content }) => content).filter(Boolean)).toEqual(['a', 're-a', 'b'])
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
    'file_read',
    'file_list',
    'file_delete',
  ])

  const properties = { q: { description: 'What' }, n: { type: 'number' } }
  serverTools = [
    { name: 'search', description: 'Finds', inputSchema: { properties, required: ['q'] } },
  ]
  await send()
  expect(startedTurn().messages[0]?.content).toContain(
    '\n- search: Finds\n  Arguments: q (required): What, n (optional): number',
  )
  expect(startedTurn().tools.at(-1)?.function).toMatchObject({ parameters: { properties } })
})

test('what becomes of images on their way to the model is logged', async () => {
  await send({ images: [image, { ...image, base64: '' }] })
  expect(client._appendHarnessEvent).toHaveBeenCalledWith(
    'chat',
    expect.objectContaining({
      event: 'chat-prepared',
      messageId: session.messages[0]?.id,
      summary: 'Chat request prepared (2 stored image(s) → 1 API image part(s))',
    }),
  )
})
