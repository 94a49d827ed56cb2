import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { refused, startTestEndpoint, streamed } from '../model/test-endpoint'
import { startServerAndClient } from '../test-client'

const endpoint = await startTestEndpoint({ takesAnyOption: true })
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: '', name: 'model' }
const { client } = await startServerAndClient({ model })

const QUESTION = 'Put milk on my list'
const usesTool = streamed(
  [{ tool_calls: [{ index: 0, id: 'c', function: { name: 'time_now', arguments: '{}' } }] }],
  { finish: 'tool_calls' },
)

/** As the screen does it. */
async function writeOn(sessionId: string): Promise<void> {
  const content = 'And tea?'
  if (!client.isSessionTurnActive(sessionId)) {
    await client.sendChat({ sessionId, content })
    return
  }
  await client.insertFreeChatMessage({ sessionId, content })
  const input = { sessionId, newUserMessage: content }
  const { action, streamId } = await client.evaluateFreeChatInterrupt(input)
  if (action === 'interrupt') await client.discardFreeChatInFlight({ sessionId, streamId })
}

test.each([
  ['the user writes on', true],
  ['the user writes on', false],
  ['the app is left for a moment', false],
  ['the model fails', false],
])(
  'what an agent has done with its tools is not done again when %s (cloud: %s)',
  async (what, cloudChat) => {
    endpoint.requests.length = 0
    endpoint.answers.push(usesTool)
    if (what === 'the model fails') endpoint.answers.push(refused(500, '{}'))
    const goOn = what === 'the model fails' ? () => {} : endpoint.holdNextAnswer()
    const { id: sessionId } = await client.createSession({ cloudChat })
    client.setFocusedCloudSessionId(cloudChat ? sessionId : null)
    await client.sendChat({ sessionId, content: QUESTION })
    await expect.poll(() => endpoint.requests).toHaveLength(2)
    if (what === 'the app is left for a moment') {
      client.background.leave()
      await client.background.comeBack()
    }
    if (what === 'the model fails') {
      await expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)
    }

    await writeOn(sessionId)
    goOn()
    const answers = () =>
      client.getSessionSync(sessionId)?.messages.filter(({ content }) => content.endsWith('Fine.'))
    await expect.poll(answers).toHaveLength(1)
    // A reply that is to begin again does so now.
    await delay(100)
    const begun = endpoint.requests.filter(({ messages }) =>
      String(messages.at(-1)?.content).startsWith(QUESTION),
    )
    expect(begun).toHaveLength(1)
  },
)

test('a message whose answer was about to begin when the app was left is answered', async () => {
  const endReply = endpoint.holdNextAnswer()
  const { id: sessionId } = await client.createSession({ cloudChat: false })
  const { streamId } = await client.sendChat({ sessionId, content: 'And milk?' })
  await client.insertFreeChatMessage({ sessionId, content: 'And tea?' })
  const mkdir = vi.spyOn(client.workspaces, 'mkdir').mockImplementation(() => delay(300))
  endReply()
  const running = () => client.turns.streamOf(sessionId)
  await expect.poll(() => running() !== streamId && running(), { interval: 1 }).toBeTruthy()
  client.background.leave()
  await client.background.comeBack()
  mkdir.mockRestore()
  const answers = () =>
    client.getSessionSync(sessionId)?.messages.filter(({ content }) => content.endsWith('Fine.'))
  await expect.poll(answers).toHaveLength(1)
})
