import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  createCloudSession,
  deleteCloudSession,
  getCloudSession,
  listCloudSessions,
  postSessionRead,
  postSessionRewind,
} from '@/api/chat/cloud-sessions'
import { fetchOlderTranscriptPage, loadCloudTranscript } from '@/api/chat/cloud-transcript'
import {
  postFreeChatInsert,
  postMessageReaction,
  postSubagentJobResume,
  submitCloudTurn,
} from '@/api/chat/cloud-turns'
import { ChatNotifyClient } from '@/api/chat/notify-client'
import type { ChatNotifySessionUpdate } from '@/api/chat/notify-messages'
import { Turns } from '../agent/turns'
import type { OrbelServer } from '../orbel-server'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'
import { StoredChat } from './stored-chat'
import { converse, followTurn, say } from './test-device'

const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-chats-'))
let server: OrbelServer
let device: SignedInDevice
beforeAll(async () => {
  server = await startTestServer({ stateFolder })
  device = await signInTo(server)
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
afterAll(async () => {
  await server.stop()
  rmSync(stateFolder, { recursive: true })
})

test('a device catches up with only what changed since it last looked', async () => {
  const { chatId } = await converse(device, 'Hello')
  const { cursor } = await loadCloudTranscript(device, chatId)
  const [question, answer] = (await getCloudSession(device, chatId)).messages
  await postMessageReaction(device, chatId, answer!.id, '🎉', true)
  const reacted = await loadCloudTranscript(device, chatId, cursor)
  expect(reacted.delta?.upserts).toMatchObject([{ id: answer?.id, reactions: [{ emoji: '🎉' }] }])
  await postSessionRewind(device, chatId, question!.id)
  const { delta } = await loadCloudTranscript(device, chatId, reacted.cursor)
  expect(delta).toEqual({ upserts: [], deletes: [{ id: question?.id }, { id: answer?.id }] })
})

test('a reply ends when its question is taken back', async () => {
  const { chatId } = await say(device, '/play ask')
  const activeTurn = async () => (await getCloudSession(device, chatId)).activeTurn
  expect(await activeTurn()).toBeTruthy()
  const [question] = (await getCloudSession(device, chatId)).messages
  await postSessionRewind(device, chatId, question!.id)
  expect(await activeTurn()).toBeNull()
})

test('what a full disk refused is there once when it is sent again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { chatId } = await converse(device, 'Hello')
  const listed = async () => (await listCloudSessions(device)).sessions.length
  const before = await listed()
  const write = vi.spyOn(StoredChat.prototype, 'write').mockImplementation(() => {
    throw new Error('no space left')
  })
  await expect(createCloudSession(device)).rejects.toThrow('could not save')
  await expect(submitCloudTurn(device, chatId, 'Once')).rejects.toThrow('could not save')
  write.mockRestore()
  await submitCloudTurn(device, chatId, 'Once')
  const { messages } = await getCloudSession(device, chatId)
  expect(messages.filter(({ content }) => content === 'Once')).toHaveLength(1)
  expect(await listed()).toBe(before)
})

test('long chats come in pages that join without a gap', async () => {
  const { chatId } = await converse(device, 'Hello')
  for (let i = 0; i < 30; i++) {
    await followTurn(device, (await submitCloudTurn(device, chatId, `Message ${i}`)).turnId)
  }
  const { detail, cursor } = await loadCloudTranscript(device, chatId)
  expect(detail.messages).toHaveLength(50)
  const page = await fetchOlderTranscriptPage(device, chatId, cursor!)
  const ordinals = [...page!.messages, ...detail.messages].map(({ ordinal }) => ordinal)
  expect(ordinals).toEqual(Array.from({ length: 62 }, (_, index) => index + 1))
  expect(page?.window.hasOlder).toBe(false)
})

test('a reply is unread until it is read; a deleted chat is gone for every device', async () => {
  const { chatId } = await converse(device, 'Hello')
  const listed = async () =>
    (await listCloudSessions(device)).sessions.find(({ id }) => id === chatId)
  expect(await listed()).toMatchObject({ hasUnread: true, title: 'Hello' })
  expect(await postSessionRead(device, chatId)).toMatchObject({ hasUnread: false })
  // A device that was away tells late how far it had read.
  expect(await postSessionRead(device, chatId, 1)).toMatchObject({ hasUnread: false })
  await deleteCloudSession(device, chatId)
  expect(await listed()).toBeUndefined()
  await expect(getCloudSession(device, chatId)).rejects.toMatchObject({ status: 404 })
})

test("nobody reaches another account's chat or reply", async () => {
  const { chatId, turn } = await converse(device, 'Hello')
  const stranger = await signInTo(server, { username: 'local' })
  await expect(getCloudSession(stranger, chatId)).rejects.toMatchObject({ status: 404 })
  await expect(followTurn(stranger, turn.turnId)).rejects.toMatchObject({ status: 404 })
})

test('other devices hear of a reply; a second socket of the same device replaces the first', async () => {
  vi.stubGlobal('WebSocket', WebSocket)
  const updates: ChatNotifySessionUpdate[] = []
  const listen = (accessToken = device.accessToken, heard = updates) => {
    const client = new ChatNotifyClient({
      getAuth: () => ({ ...device, accessToken }),
      onSessionUpdated: (update) => heard.push(update),
    })
    client.start()
    return client
  }
  const first = listen()
  await expect.poll(() => first.getStatus()).toBe('ready')
  const neighbour = await signInTo(server, { username: 'local' })
  const heardNextDoor: ChatNotifySessionUpdate[] = []
  const nextDoor = listen(neighbour.accessToken, heardNextDoor)
  await expect.poll(() => nextDoor.getStatus()).toBe('ready')
  const { chatId } = await converse(device, 'Hello')
  await expect
    .poll(() => updates)
    .toContainEqual(expect.objectContaining({ sessionId: chatId, reason: 'turn-done' }))
  const own = await converse(neighbour, 'Hello')
  await expect.poll(() => heardNextDoor.length).toBeGreaterThan(0)
  expect(new Set(heardNextDoor.map(({ sessionId }) => sessionId))).toEqual(new Set([own.chatId]))
  const second = listen()
  await expect.poll(() => first.getStatus()).toBe('replaced')
  const stranger = listen('guess')
  await expect.poll(() => stranger.getStatus()).toBe('auth-rejected')
  for (const client of [first, second, stranger, nextDoor]) client.stop()
})

async function restart(modelPace = 0): Promise<void> {
  await server.stop()
  server = await startTestServer({ stateFolder, modelPace })
  device = { ...device, webUrl: server.url }
}

test('a reply that ran when the server ended counts as stopped, and the next one follows', async () => {
  await restart(1)
  const { chatId, turn } = await say(device, '/play long 500')
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'delta' })
  const { userMessageId } = await postFreeChatInsert(device, chatId, 'And the weather?')
  await restart()
  const messages = async () => (await getCloudSession(device, chatId)).messages
  expect((await messages())[1]).toMatchObject({ turnOutcome: 'stopped' })
  const answer = { turnOutcome: 'complete', replyToMessageIds: [userMessageId] }
  await expect.poll(async () => (await messages())[3]).toMatchObject(answer)
})

test('a reply that had said nothing when the server ended begins again, but only once', async () => {
  const messages = async (chatId: string) => (await getCloudSession(device, chatId)).messages
  const untilTheFirstWord = 10_000
  await restart(untilTheFirstWord)
  const { chatId: perhapsAtFault } = await say(device, 'Hello')
  await restart(untilTheFirstWord)
  await expect.poll(() => messages(perhapsAtFault)).toHaveLength(3)
  const { chatId } = await say(device, 'Hello')
  await restart()
  const brokenOff = [{ content: 'Hello' }, { turnOutcome: 'interrupted' }]
  await expect
    .poll(() => messages(chatId))
    .toMatchObject([...brokenOff, { turnOutcome: 'complete' }])
  expect(await messages(perhapsAtFault)).toMatchObject([...brokenOff, { turnOutcome: 'stopped' }])
})

test('a message is answered though the server ended before it had begun the reply', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { id } = await createCloudSession(device)
  const start = vi.spyOn(Turns.prototype, 'start').mockImplementationOnce(() => {
    throw new Error('killed')
  })
  await expect(submitCloudTurn(device, id, 'Hello')).rejects.toThrow()
  start.mockRestore()
  await restart()
  await expect
    .poll(async () => (await getCloudSession(device, id)).messages)
    .toMatchObject([{ content: 'Hello' }, { turnOutcome: 'complete' }])
})

test('a background task posts its result; one with files to look through waits for the user', async () => {
  const { chatId } = await converse(device, '/play job pack')
  const job = async () => (await getCloudSession(device, chatId)).agentActivity?.recentJobs?.[0]
  await expect.poll(job).toMatchObject({ status: 'review', reviewPacks: ['/workspace/postcards'] })
  const { id, resultMessageId } = (await job())!
  const { messages } = await getCloudSession(device, chatId)
  expect(messages.at(-1)).toMatchObject({ id: resultMessageId, turnOutcome: 'complete' })
  await postSubagentJobResume(device, chatId, id, 'Warmer, please')
  await expect.poll(job).toMatchObject({ status: 'ok' })
  await expect(postSubagentJobResume(device, chatId, id)).rejects.toMatchObject({ status: 409 })
})

test('an empty chat has a window too', async () => {
  const { id } = await createCloudSession(device)
  const { cursor } = await loadCloudTranscript(device, id)
  await followTurn(device, (await submitCloudTurn(device, id, 'Hello')).turnId)
  const { delta } = await loadCloudTranscript(device, id, cursor)
  expect(delta?.upserts).toHaveLength(2)
})
