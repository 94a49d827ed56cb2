import { beforeEach, expect, test, vi } from 'vitest'
import { answerFetch } from '@/api/http/answered-fetch'
import type { ChatSession } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { llmSessionMembers } from '../model-call/llm-session'
import { type ChatTitleMembers, chatTitleMembers } from './chat-titles'
import type { HarnessEvent } from './diagnostic-events'

let client: Parameters<typeof chatTitleMembers>[0] &
  Parameters<typeof llmSessionMembers>[0] &
  ChatTitleMembers
let session: ChatSession
let generateTitles: boolean
let noted: HarnessEvent[]

beforeEach(() => {
  stubLocalStorage()
  setHost(createMemoryHost())
  vi.spyOn(console, 'warn').mockReturnValue()
  generateTitles = true
  noted = []
  session = { id: 'chat', title: 'plan a trip' } as ChatSession
  const parts = {
    authState: { mode: 'proxy', webUrl: 'https://server', litellmUrl: 'https://proxy/v1' },
    _appendHarnessEvent: async (_: string, event: HarnessEvent) => void noted.push(event),
    _canUseOnlineSummaryScene: () => true,
    _getAccountAuth: () => ({ webUrl: 'https://server', accessToken: 't', deviceId: 'd' }),
    _llmApiKey: () => 't',
    _llmSessionInflight: new Map(),
    _loadChatSettings: () => normalizeChatSettings({ generateTitles }),
    _notifySessionUpdated: vi.fn(),
    _persistSessions: () => true,
    _sessions: new Map([['chat', session]]),
    _toSessionDetail: (chat: ChatSession) => chat,
  } as unknown as typeof client
  client = Object.assign(parts, llmSessionMembers(parts), chatTitleMembers(parts))
})

const titled = (content: string) => ({ choices: [{ message: { content } }] })

test('the model names the chat, and the server learns the name', async () => {
  const requests = answerFetch(
    [200, { id: 'llm-1' }],
    [200, titled('"Trip planning"\n')],
    [200, {}],
  )
  await client._runSessionTitleGeneration('chat', 'plan a trip')
  expect(session.title).toBe('Trip planning')
  await expect.poll(() => requests).toHaveLength(3)
  expect(requests[2]).toMatchObject({ method: 'PATCH', body: { title: 'Trip planning' } })
  expect(client._notifySessionUpdated).toHaveBeenCalledWith(session)
  expect(noted.map(({ event }) => event)).toEqual([
    'title-generation-start',
    'title-generation-complete',
  ])
})

test.each([
  [200, titled(' '), 'warn', 'Model returned an empty title.'],
  [402, { error: { code: 'CREDIT_BUDGET_EXCEEDED' } }, 'error', /monthly credit limit/],
  [200, '<html>', 'error', /JSON/],
])('an answer %d %j leaves the title as it was', async (status, body, level, error) => {
  session.llmSessionId = 'llm-1'
  answerFetch([status, body])
  await client._runSessionTitleGeneration('chat', 'plan a trip')
  expect(session.title).toBe('plan a trip')
  expect(noted[1]).toMatchObject({ event: 'title-generation-error', level })
  expect(noted[1]?.error).toMatch(error)
})

test('nobody is asked for a title that the user does not want', async () => {
  generateTitles = false
  const requests = answerFetch()
  await client._runSessionTitleGeneration('chat', 'plan a trip')
  expect([requests, noted]).toEqual([[], []])
})
