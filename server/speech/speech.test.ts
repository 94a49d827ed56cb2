import { once } from 'node:events'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { postAsrCredential } from '@/api/speech-credentials'
import { signInTo, startTestServer } from '../test-server'

const server = await startTestServer()
const phone = await signInTo(server)
afterAll(() => server.stop())

interface Answer {
  code: number
  final?: number
  result?: { slice_type: number; voice_text_str: string }
}

/** All that the recogniser answers to the messages, until it closes. */
async function dictate(url: string, messages: (string | Buffer)[]): Promise<Answer[]> {
  const socket = new WebSocket(url)
  const answers: Answer[] = []
  socket.on('message', (data) => answers.push(JSON.parse(String(data))))
  socket.on('open', () => {
    for (const message of messages) socket.send(message)
  })
  await once(socket, 'close')
  return answers
}

const SOUND = Buffer.alloc(6400, 1)
const END = '{"type":"end"}'

test('understands more with every frame, sentence after sentence', async () => {
  const { url, asr } = await postAsrCredential(phone)
  expect(asr).toMatchObject({ used: 1, remaining: (asr?.limit ?? 0) - 1 })

  const [ready, ...heard] = await dictate(url, [...Array(14).fill(SOUND), END])
  const results = heard.flatMap(({ result }) => result ?? [])
  const stable = results.findIndex(({ slice_type }) => slice_type === 2)
  expect(ready).toMatchObject({ code: 0 })
  expect(results[0]?.voice_text_str).toBe('What ')
  expect(results[stable]?.voice_text_str).toBe(
    'What should I pack for a weekend in the mountains? ',
  )
  expect(results[stable + 1]?.voice_text_str).toBe('It ')
  expect(heard.at(-1)).toEqual({ code: 0, final: 1 })
})

test('a credential serves once, and only whole frames are understood', async () => {
  const { url } = await postAsrCredential(phone)
  const cut = await dictate(url, [SOUND.subarray(2)])
  expect(cut.at(-1)?.code).not.toBe(0)
  const again = await dictate(url, [])
  expect(again.map(({ code }) => code)).toEqual([expect.any(Number)])
  expect(again[0]?.code).not.toBe(0)
})

test('nobody dictates at the expense of an account with an old credential', async () => {
  const { url } = await postAsrCredential(phone)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 61_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await dictate(url, [])).toMatchObject([{ code: 4002 }])
})
