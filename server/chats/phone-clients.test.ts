import { afterAll, beforeAll, expect, test } from 'vitest'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { loadCloudTranscript, probeCloudSessionStatus } from '@/api/chat/cloud-transcript'
import {
  postCloudAskUserAnswer,
  postSubagentJobControl,
  submitCloudTurn,
} from '@/api/chat/cloud-turns'
import { type Host, setHost } from '@/platform/host'
import { stubNativeHttp } from '@/platform/native-http.stub'
import { signInTo, startTestServer } from '../test-server'
import { converse, followTurn, say } from './test-device'

const server = await startTestServer()
const phone = await signInTo(server)
beforeAll(() => setHost({ http: stubNativeHttp } as Host))
afterAll(() => server.stop())

test('a phone sends an image and learns cheaply whether a chat changed', async () => {
  const { chatId } = await converse(phone, 'Hello')
  const { cursor } = await loadCloudTranscript(phone, chatId)
  const status = await probeCloudSessionStatus(phone, chatId)
  expect(status?.revision).toBe(cursor?.revision)

  const image = { mimeType: 'image/png', base64: 'iVBORw0KGgo=', fileName: 'dot.png' }
  const turn = await submitCloudTurn(phone, chatId, '', { images: [image] })
  await followTurn(phone, turn.turnId)
  const { messages } = await getCloudSession(phone, chatId)
  expect(messages.find(({ id }) => id === turn.userMessageId)?.images).toMatchObject([
    { mimeType: 'image/png', fileName: 'dot.png' },
  ])
  expect((await probeCloudSessionStatus(phone, chatId))?.revision).toBeGreaterThan(status!.revision)
})

test('a phone answers the question of a running turn', async () => {
  const { turn } = await say(phone, '/play ask')
  const events = await followTurn(phone, turn.turnId, { until: ({ type }) => type === 'ask-user' })
  const question = events.find((event) => event.type === 'ask-user')
  const requestId = question!.request.id
  await postCloudAskUserAnswer(phone, turn.turnId, { requestId, cancelled: true, answers: [] })
  expect((await followTurn(phone, turn.turnId)).at(-1)).toMatchObject({ turnOutcome: 'complete' })
})

test('a phone ends a background task that waits for the user', async () => {
  const { chatId } = await converse(phone, '/play job pack')
  const task = async () => (await getCloudSession(phone, chatId)).agentActivity?.recentJobs?.[0]
  await expect.poll(task).toMatchObject({ status: 'review' })
  await postSubagentJobControl(phone, chatId, (await task())!.id, 'cancel')
  expect(await task()).toMatchObject({ status: 'cancelled', controlActor: 'user' })
})
