import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { startServerAndClient } from '../test-client'
import { signInTo } from '../test-server'

const { client, server } = await startServerAndClient()
const otherDevice = await signInTo(server, { deviceId: 'other' })
let sessionId: string
let path: string

beforeEach(async () => {
  const chat = await client.createSession({ cloudChat: true })
  sessionId = chat.id
  path = `/api/chat/sessions/${chat.serverSessionId}`
})
afterEach(() => client.deleteSession(sessionId))

const send = (content: string) => client.sendChat({ sessionId, content })
const reply = (): ChatMessage | undefined => client.getSessionSync(sessionId)?.messages[1]
const idle = () => expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)

async function question() {
  await expect.poll(() => reply()?.interactions).toMatchObject([{ status: 'pending' }])
  return { sessionId, messageId: reply()!.id, interactionId: reply()!.interactions![0]!.id }
}

const answers = [{ questionId: 'route', selectedOptionIds: ['river'] }]

test('the answer to a question stands with it, and the reply goes on', async () => {
  await send('/play ask')
  const target = await question()
  expect(await client.respondToChatInteraction({ ...target, answers })).toMatchObject({ ok: true })
  expect(reply()?.interactions).toMatchObject([{ status: 'answered', answers }])
  await idle()
  expect(reply()?.content).toContain('Along the river')

  const again = await client.respondToChatInteraction({ ...target, answers })
  expect(again).toMatchObject({ ok: false, code: 'ASK_USER_ALREADY_RESOLVED' })
})

test('an agent that has ended its reply does not seem to write on', async () => {
  const isWriting = () =>
    Boolean(client.getSessionSync(sessionId)?.cloudAgentActivity?.foregroundTurn)
  await send('/play ask')
  const target = await question()
  await client.pollCloudSession(sessionId)
  expect(isWriting()).toBe(true)

  const atEnd = new Promise((resolve) => {
    const stop = client.onChatStream(({ type }) => {
      if (type !== 'done') return
      stop()
      resolve(isWriting())
    })
  })
  await client.respondToChatInteraction({ ...target, answers })
  expect(await atEnd).toBe(false)
})

test('a question that another device has answered shows that answer', async () => {
  await send('/play ask')
  const target = await question()
  await otherDevice.send('POST', `${path}/interactions/${target.interactionId}`, { answers })
  await idle()
  await client.respondToChatInteraction({ ...target, cancelled: true })
  await expect.poll(() => reply()?.interactions).toMatchObject([{ status: 'answered', answers }])
})

test('a question can be put off; its answer then becomes a message with a reply of its own', async () => {
  await send('/play ask')
  const target = await question()
  await client.deferCloudAskUser(sessionId)
  await idle()
  await client.respondToChatInteraction({ ...target, answers })
  const [{ answerMessageId } = {}] = reply()?.interactions ?? []
  const messages = () => client.getSessionSync(sessionId)?.messages.slice(2)
  await expect
    .poll(messages)
    .toMatchObject([{ id: answerMessageId }, { role: 'assistant', turnOutcome: 'complete' }])
})

test('a reaction shows at once and goes when the server refuses it', async () => {
  await send('Hello')
  await idle()
  const messageId = reply()!.id
  const react = (emoji: string) =>
    client.reactToChatMessage({ sessionId, messageId, emoji, on: true })
  await react('🎉')
  const refused = react('not an emoji')
  expect(reply()?.reactions).toHaveLength(2)
  await expect(refused).rejects.toThrow()
  expect(reply()?.reactions).toMatchObject([{ emoji: '🎉', by: 'user' }])
})

test('a secret goes to the server and closes its card', async () => {
  await send('/play secret')
  await idle()
  // By then the chat counts as listed, and only its transcript knows of the card.
  await client.registry.ensureFresh(true)
  await client.getSession(sessionId)
  const value = 'wx-9e41'
  const target = await question()
  expect(await client.saveSecretRequest({ ...target, value })).toMatchObject({ ok: true })
  expect(reply()?.interactions).toMatchObject([{ status: 'answered' }])
  expect(JSON.stringify(client.getSessionSync(sessionId))).not.toContain(value)
})

test('delivered files are copied, read and commented on', async () => {
  await send('/play pack')
  await idle()
  const files = () => client.getSessionSync(sessionId)?.workspaceArtifacts ?? []
  await expect.poll(() => files().map((file) => file.downloadState)).toContain('ready')
  const index = files().find((file) => file.path.endsWith('_index.md'))
  expect(await client.readCloudWorkspaceText(sessionId, index!.ref)).toContain('---')

  const comments = [{ text: 'Warmer, please' }]
  const { appended } = await client.postCloudPackComments(
    sessionId,
    '/workspace/postcards',
    comments,
  )
  expect(appended).toContain('Warmer, please')
  const added = files().find((file) => file.path.endsWith('_comments.md'))
  expect(await client.readCloudWorkspaceText(sessionId, added!.ref)).toBe(appended)
})

test('a background task that waits for the user can be ended', async () => {
  await send('/play job pack')
  await idle()
  const task = () => client.getSessionSync(sessionId)?.cloudAgentActivity?.recentJobs?.[0]
  await expect
    .poll(async () => {
      await client.pollCloudSession(sessionId)
      return task()
    })
    .toMatchObject({ status: 'review' })
  await client.controlCloudSubagentJob(sessionId, task()!.id, 'cancel')
  await client.pollCloudSession(sessionId)
  expect(task()).toMatchObject({ status: 'cancelled' })
})
