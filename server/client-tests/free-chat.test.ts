import { afterAll, expect, test } from 'vitest'
import { displayMessages } from '@/chat/state/displayed-messages'
import { startTestEndpoint } from '../model/test-endpoint'
import { delayAnswers, startServerAndClient } from '../test-client'

const endpoint = await startTestEndpoint({ takesAnyOption: true })
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: '', name: 'model' }
const { client, server } = await startServerAndClient({ model })

async function openChat(cloudChat: boolean) {
  const { id: sessionId, serverSessionId } = await client.createSession({ cloudChat })
  client.setFocusedCloudSessionId(cloudChat ? sessionId : null)
  endpoint.requests.length = 0
  return {
    sessionId,
    /** Where a server is asked whether a reply makes way. */
    judgement: `/api/chat/sessions/${serverSessionId}/free-chat/interrupt`,
    send: (content: string) => client.sendChat({ sessionId, content }),
    insert: (content: string) => client.insertFreeChatMessage({ sessionId, content }),
    judge: (newUserMessage: string) =>
      client.evaluateFreeChatInterrupt({ sessionId, newUserMessage }),
    stream: () => client.turns.streamOf(sessionId),
    answers: () =>
      client
        .getSessionSync(sessionId)
        ?.messages.filter(({ turnOutcome, content }) => turnOutcome === 'complete' && content),
  }
}

test.each([
  ['cloud', true],
  ['local', false],
])('in a %s chat, a message written as a reply ends gets one answer, whole', async (_, isCloud) => {
  const endFirst = endpoint.holdNextAnswer()
  const endSecond = endpoint.holdNextAnswer()
  const { sessionId, judgement, send, insert, judge, stream, answers } = await openChat(isCloud)
  await send('How do I make coffee?')
  const first = stream()
  await insert('And tea?')
  endFirst()
  await expect.poll(() => stream() !== first && endpoint.requests.length).toBe(2)
  await expect.poll(stream).toBeTruthy()
  const second = stream()

  // Other servers might end the answer for its own message, so they are not asked.
  server.faults.add({ path: judgement, status: 500 })
  expect(await judge('And tea?')).toMatchObject({ action: 'continue' })
  // The answer to an earlier question may arrive as late.
  await client.discardFreeChatInFlight({ sessionId, streamId: first })
  expect(stream()).toBe(second)
  endSecond()
  await expect.poll(answers).toHaveLength(2)
  expect(endpoint.requests).toHaveLength(2)
})

test('on a slow line, messages stand and arrive as they were written, each at once', async () => {
  const endReply = endpoint.holdNextAnswer()
  const { sessionId, send, insert, answers } = await openChat(true)
  const written = () => {
    const chat = client.getSessionSync(sessionId)
    const shown = chat ? displayMessages(chat, client.chatSettings.get(), undefined) : []
    return shown.filter(({ role }) => role === 'user').map(({ content }) => content)
  }
  await send('One')
  await insert('Two')
  // The app takes the reply for ended, as when the server has just begun the next one.
  client.turns.leaveCloud(sessionId)
  const answerAtOnce = delayAnswers('/api/chat/sessions', () => 300)
  const sending = [send('Three'), insert('Four'), insert('Four')]
  const all = ['One', 'Two', 'Three', 'Four', 'Four']
  await expect.poll(written).toEqual(all)
  const seen = new Set<string>()
  const watch = setInterval(() => seen.add(written().join()), 5)
  await Promise.all(sending)
  clearInterval(watch)
  answerAtOnce()
  expect([...seen]).toEqual([all.join()])
  endReply()
  await expect.poll(answers).toHaveLength(all.length)
  expect(written()).toEqual(all)
})

test('a local chat keeps two messages in order though the first still waits for its folder', async () => {
  const { sessionId, send, insert, answers } = await openChat(false)
  await Promise.all([send('One'), insert('Two')])
  const [first] = client.getSessionSync(sessionId)?.messages ?? []
  expect(first).toMatchObject({ content: 'One' })
  await expect.poll(answers).toHaveLength(2)
})

test('"stop" is heard though the server has not yet answered the message before', async () => {
  endpoint.holdNextAnswer()
  const { send, insert, judge } = await openChat(true)
  delayAnswers('/turns', () => 1000)
  const sending = send('How do I make coffee?')
  await expect.poll(() => endpoint.requests).toHaveLength(1)
  await insert('Stop!')
  expect(await judge('Stop!')).toMatchObject({ action: 'interrupt' })
  await sending
})
