import { expect, it } from 'vitest'
import { createSyncCodec, SyncPayloadType } from '../frame-codec'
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

it('tells why a request failed, and ends one that is given up', async () => {
  await expect(line.send({ url: NOWHERE })).rejects.toThrow('Failed to fetch')
  const leaving = new AbortController()
  const answer = line.send({ url: '/' }, leaving.signal)
  leaving.abort(new Error('The account has left'))
  await expect(answer).rejects.toThrow('The account has left')
})
