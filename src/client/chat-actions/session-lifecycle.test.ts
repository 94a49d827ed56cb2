import { beforeEach, expect, it, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { SIGNED_OUT } from '../account/auth-records'
import { newChatSession } from '../chats/new-session'
import type { CloudRefreshOutcome } from '../cloud-chat/chat-sync'
import { openTestOwners, type TestOwners } from '../test-owners'
import { type SessionLifecycleMembers, sessionLifecycleMembers } from './session-lifecycle'
import { sessionListMembers } from './session-list'

const row: ChatMessage = { id: 'm', role: 'user', content: 'Hi', createdAt: '2026-01-01T00:00:00Z' }

let owners: TestOwners
let chats: SessionLifecycleMembers
let freeChatDefault: boolean
let isBehind: boolean
const refresh = vi.fn<() => Promise<CloudRefreshOutcome>>()
const ensureFresh = vi.fn<() => Promise<boolean>>()
const onLocalOpened = vi.fn()
const deletions = { delete: vi.fn(async () => {}) }
const workspaces = {
  mkdir: vi.fn(async () => {}),
  deleteDirectory: vi.fn(async () => Promise.reject(new Error('no such folder'))),
}
const undoLog = { forget: vi.fn(async () => {}) }

beforeEach(async () => {
  vi.clearAllMocks()
  refresh.mockResolvedValue('ok')
  ensureFresh.mockResolvedValue(true)
  freeChatDefault = true
  isBehind = false
  owners = await openTestOwners()
  chats = sessionLifecycleMembers({
    ...owners,
    settings: { chat: () => normalizeChatSettings({ freeChatDefault }) },
    workspaces,
    undoLog,
    deletions,
    listing: { isAhead: () => isBehind },
    sync: { ...owners.sync, refresh },
    registry: { ensureFresh },
    getAgentBootstrap: sessionListMembers(owners).getAgentBootstrap,
    onLocalOpened,
  })
})

function hold(fields: Partial<ChatSession>): ChatSession {
  const chat = newChatSession({ id: 'a', ...fields })
  owners.chats.add(chat)
  return chat
}

it('begins a local chat with the choices of the user', async () => {
  const { id } = await chats.createSession({ initialMessages: [row] })
  const session = owners.chats.get(id)
  expect(session).toMatchObject({ title: 'New Chat', messages: [row], freeChat: true })
  expect(session?.messages[0]).not.toBe(row)
  expect(session?.freeChatCuts).toEqual([{ at: session?.createdAt, freeChat: true }])
  expect(workspaces.mkdir).toHaveBeenCalledWith(`sessions/${id}`)

  freeChatDefault = false
  expect(await chats.createSession({ title: 'Trip', modelId: 'm' })).toMatchObject({
    ...{ title: 'Trip', modelId: 'm', freeChat: undefined, freeChatCuts: undefined },
  })
})

it('makes one record for a chat that the server has, however often it is asked for', async () => {
  const options = { cloudChat: true, existingServerSessionId: ' s1 ', initialMessages: [row] }
  const details = await Promise.all([chats.createSession(options), chats.createSession(options)])
  expect(owners.chats.all()).toHaveLength(1)
  expect(details[1]).toEqual(details[0])
  expect(details[0]).toMatchObject({
    ...{ messages: [], serverSessionId: 's1', llmSessionId: 's1', modelId: 'auto' },
  })

  owners.account.replace(SIGNED_OUT)
  await expect(chats.createSession({ cloudChat: true })).rejects.toThrow('云端聊天需要登录')
  expect(owners.chats.all()).toHaveLength(1)
})

it('tells at once that a new chat was refused because the sign-in has expired', async () => {
  const failed = vi.fn()
  owners.account.onFailure(failed)
  answerFetch([401, { code: 'AUTH_EXPIRED', error: 'Sign in again' }])
  await expect(chats.createSession({ cloudChat: true })).rejects.toThrow('Sign in again')
  expect(failed).toHaveBeenCalledExactlyOnceWith({ code: 'AUTH_EXPIRED', message: 'Sign in again' })
  expect(owners.chats.all()).toEqual([])
})

const unsent: ChatMessage = { ...row, clientDelivery: 'failed' }
const offline = { status: 0, message: expect.stringContaining('Check your connection') }

it.each<[CloudRefreshOutcome, ChatMessage[], { status: number; message: string } | null]>([
  ['ok', [], null],
  ['gone', [row], { status: 404, message: 'Chat session not found' }],
  ['network', [row, unsent], null],
  ['error', [row], null],
  ['network', [], offline],
  ['network', [unsent], offline],
  ['error', [], { status: 500, message: 'Failed to load cloud session.' }],
])('opens a chat whose refresh ends as "%s" with %j here', async (outcome, messages, failure) => {
  hold({ cloudChat: true, llmSessionId: 's1', messages })
  refresh.mockResolvedValue(outcome)
  const opened = chats.getSession('a', { forceRefresh: true })
  if (failure) await expect(opened).rejects.toMatchObject(failure)
  else expect(await opened).toMatchObject({ id: 'a', serverSessionId: 's1' })
  expect(ensureFresh).not.toHaveBeenCalled()
})

it('opens a chat from the device when that is enough', async () => {
  await expect(chats.getSession('a')).rejects.toMatchObject({ status: 404 })
  hold({})
  for (const _ of ['after the start', 'again']) {
    expect(await chats.getSession('a')).toMatchObject({ id: 'a', cloudChat: false })
  }
  expect(onLocalOpened).toHaveBeenCalledOnce()

  hold({ cloudChat: true })
  await expect(chats.getSession('a')).rejects.toMatchObject({ status: 0 })
  hold({ cloudChat: true, messages: [row] })
  expect((await chats.getSession('a')).messages).toEqual([row])

  hold({ cloudChat: true, serverSessionId: 's1' })
  expect(await chats.getSession('a')).toMatchObject({ id: 'a' })
  expect(owners.files.reconcileSession).toHaveBeenCalled()
  expect(refresh).not.toHaveBeenCalled()

  ensureFresh.mockImplementation(async () => {
    owners.chats.remove('a')
    return true
  })
  await expect(chats.getSession('a')).rejects.toThrow('Chat session not found')
})

it('asks what runs in the background of a stored chat, once after each start', async () => {
  hold({ cloudChat: true, serverSessionId: 's1', messages: [row] })
  await chats.getSession('a')
  expect(owners.sync.poll).toHaveBeenCalledExactlyOnceWith('a')
  owners.details.recordActivity('a', { state: 'idle' })
  await chats.getSession('a')
  expect(owners.sync.poll).toHaveBeenCalledOnce()
})

it('loads a chat that is not on the device without waiting for the list of all', async () => {
  hold({ cloudChat: true, serverSessionId: 's1' })
  isBehind = true
  ensureFresh.mockReturnValue(new Promise(() => {}))
  expect(await chats.getSession('a')).toMatchObject({ id: 'a' })
  expect(refresh).toHaveBeenCalledOnce()
})

it('deletes a chat here and on the server, and ends its reply', async () => {
  const session = hold({ cloudChat: true, serverSessionId: 's1' })
  const reply = owners.turns.beginLocal('a', 'stream')
  expect((await chats.deleteSession('a')).sessions).toEqual([])
  expect(deletions.delete).toHaveBeenCalledWith(session)
  expect(workspaces.deleteDirectory).toHaveBeenCalledWith('sessions/a')
  expect(undoLog.forget).toHaveBeenCalledWith('a')
  expect([reply?.abort.signal.aborted, owners.turns.isRunning('a')]).toEqual([true, false])
  expect((await chats.deleteSession('unknown')).sessions).toEqual([])
})
