import { expect, it, vi } from 'vitest'
import { createSyncCodec, SyncPayloadType } from '../frame-codec'
import { SilentServerError } from '../heard-of'
import { openSideLine } from './side-line'

const line = openSideLine()
const signal = new AbortController().signal
const NOWHERE = 'http://localhost:1/'

async function askFor(reply: object) {
  const frame = await createSyncCodec('token', crypto).pack(reply, SyncPayloadType.ControlResponse)
  const url = `data:,${[...frame].map((byte) => `%${byte.toString(16).padStart(2, '0')}`).join('')}`
  const request = { url, headers: {}, accessToken: 'token', message: {}, bringUpTo: 9 }
  const { text, content } = await line.exchange(request, signal)
  expect(JSON.parse(text)).toEqual(reply)
  return content && new TextDecoder().decode(content.bytes)
}

it.each([
  ['a short content', 'Some text', 'data:,Some%20text', 9],
  ['no longer one', undefined, 'data:,Some%20texts', 10],
  ['nothing where that fails', undefined, NOWHERE, 9],
])('brings %s along with the reply', async (_, content, downloadUrl, size) => {
  expect(await askFor({ status: 200, downloadUrl, size })).toBe(content)
})

it('takes the page of a hotel for a failure of the network', async () => {
  const request = { url: 'data:text/html,Welcome', headers: {}, accessToken: 'token', message: {} }
  await expect(line.exchange(request, signal)).rejects.toThrow('captive portal')
})

it('tells why a request failed, and ends one that is given up', async () => {
  await expect(line.send({ url: NOWHERE })).rejects.toThrow('Failed to fetch')
  const leaving = new AbortController()
  const answer = line.send({ url: '/' }, leaving.signal)
  leaving.abort(new Error('The account has left'))
  await expect(answer).rejects.toThrow('The account has left')
})

it.each([
  ['ends with an error', (thread: Worker) => thread.dispatchEvent(new ErrorEvent('error')), false],
  ['falls silent', (thread: Worker) => thread.terminate(), true],
])('goes on with a new thread when one %s', async (_, endThread, isSilent) => {
  const threads: Worker[] = []
  const { Worker: Thread } = window
  vi.stubGlobal(
    'Worker',
    class extends Thread {
      constructor(...options: ConstructorParameters<typeof Thread>) {
        super(...options)
        threads.push(this)
      }
    },
  )
  const fresh = openSideLine()
  const page = { url: 'data:,Some%20text' }
  expect((await fresh.send(page)).status).toBe(200)
  for (const thread of threads) endThread(thread)
  if (isSilent) {
    const waiting = new AbortController()
    const answer = fresh.send(page, waiting.signal)
    setTimeout(() => waiting.abort(new SilentServerError()))
    await answer.catch(() => undefined)
  }
  expect((await fresh.send(page)).status).toBe(200)
  expect(threads).toHaveLength(2)
  vi.unstubAllGlobals()
})
