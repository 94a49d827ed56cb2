import { afterAll, expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { answered, refused, startTestEndpoint, streamed } from '../model/test-endpoint'
import { startServerAndClient } from '../test-client'

/** Endpoints answer in many forms. The app reads them for a local chat, the server for a cloud chat. */
const endpoint = await startTestEndpoint({ takesAnyOption: true })
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: '', name: 'odd-1' }
const { client } = await startServerAndClient({ model })

async function ask(cloudChat: boolean): Promise<ChatMessage> {
  const { id: sessionId } = await client.createSession({ cloudChat })
  client.account.change({ litellmUrl: endpoint.url })
  await client.sendChat({ sessionId, content: 'Hello' })
  await expect.poll(() => client.isSessionTurnActive(sessionId), { timeout: 20_000 }).toBe(false)
  return client.getSessionSync(sessionId)!.messages.findLast(({ role }) => role === 'assistant')!
}

const json = (value: unknown) => answered(JSON.stringify(value, null, 2))
const events = (text: string) => answered(text, 'text/event-stream')
const call = (name: string, index?: number) => ({
  index,
  id: 'same',
  type: 'function',
  function: { name, arguments: '{}' },
})

const says = (content: string) => ({ content, turnOutcome: 'complete' })
const fails = (streamError: string) => ({ turnOutcome: 'error', streamError })

const forms: [string, Parameters<typeof endpoint.answers.push>, object][] = [
  [
    'the whole answer as JSON',
    [json({ choices: [{ message: { content: 'All at once' }, finish_reason: 'stop' }] })],
    says('All at once'),
  ],
  ['a failure as JSON', [json({ error: { message: 'Worn out' } })], fails('Worn out')],
  ['a failure in other words', [json({ code: 7, msg: 'Worn out' })], fails('Worn out')],
  ['failures in a list', [json([{ error: { message: 'Worn out' } }])], fails('Worn out')],
  ['details of a failure', [json({ detail: [{ msg: 'Worn out' }] })], fails('Worn out')],
  ['a refusal with details', [refused(422, '{"detail":"Worn out"}')], fails('Worn out')],
  ['an error event', [events('event: error\ndata: {"message":"Worn out"}\n\n')], fails('Worn out')],
  ['an error event in words', [events('event: error\ndata: Worn out\n\n')], fails('Worn out')],
  [
    'parts of a text',
    [streamed([{ content: [{ type: 'text', text: 'In ' }] }, { content: [{ text: 'parts' }] }])],
    says('In parts'),
  ],
  [
    'a refusal of the model',
    [streamed([{ refusal: 'Rather ' }, { refusal: 'not' }])],
    says('Rather not'),
  ],
  [
    'no end of the stream',
    [
      (response) => {
        response.writeHead(200, { 'content-type': 'text/event-stream' })
        response.write(
          'data: {"choices":[{"delta":{"content":"Over"},"finish_reason":"stop"}]}\n\n',
        )
      },
    ],
    says('Over'),
  ],
  [
    'one id for all calls',
    [
      streamed([{ tool_calls: [call('time.now', 0), call('nonsense', 1)] }]),
      json({ choices: [{ message: { tool_calls: [call('time.now'), call('nonsense')] } }] }),
    ],
    {
      ...says('Fine.'),
      toolExecutions: ['success', 'error', 'success', 'error'].map((status) => ({ status })),
    },
  ],
]

for (const kind of ['cloud', 'local']) {
  test.each(forms)(`a ${kind} chat reads %s`, async (_, answers, expected) => {
    endpoint.answers.push(...answers)
    expect(await ask(kind === 'cloud')).toMatchObject(expected)
  })
}
