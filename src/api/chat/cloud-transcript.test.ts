import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isCloudTranscriptCursor } from '@/foundation/records/chat-reader'
import type { CloudTranscriptCursor } from '@/foundation/records/chat-records'
import {
  fetchOlderTranscriptPage,
  loadCloudTranscript,
  probeCloudSessionStatus,
} from './cloud-transcript'

const cursor: CloudTranscriptCursor = { revision: 7, firstOrdinal: 3, hasOlder: true, rowFormat: 2 }
const window = { firstOrdinal: 10, hasOlder: false }
const session = { id: 's', title: 'Trip', revision: 1 }
const row = { id: 'm' }

let requests: string[]
/** What the server answers to paths that end so; anything else is a 404. */
let answers: Record<string, { status?: number; body: unknown } | Error>
/** What is known of a server is kept by its address, so each test has one of its own. */
let auth: { webUrl: string; accessToken: string; deviceId: string }
let serverCount = 0

beforeEach(() => {
  requests = []
  answers = {}
  auth = { webUrl: `https://server-${++serverCount}/`, accessToken: 't', deviceId: 'd' }
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.replace(/^.*\/sessions\/s/, '')
    requests.push(path)
    const answer = answers[path.replace(/\?.*/, '')] ?? { status: 404, body: {} }
    if (answer instanceof Error) throw answer
    return new Response(JSON.stringify(answer.body), { status: answer.status })
  })
})
afterEach(() => vi.unstubAllGlobals())

it('takes the newest rows first, then only the changes', async () => {
  answers[''] = { body: { ...session, messages: [row], window } }
  const first = await loadCloudTranscript(auth, 's')
  expect(first).toEqual({
    detail: { ...session, messages: [row], window },
    cursor: { revision: 1, ...window, rowFormat: 2 },
  })

  answers['/changes'] = {
    body: { revision: 9, session, lastOrdinal: 12, upserts: [row], deletes: [{ id: 'x' }, 'y'] },
  }
  expect(await loadCloudTranscript(auth, 's', cursor)).toEqual({
    detail: { ...session, revision: 9, lastOrdinal: 12, messages: [] },
    delta: { upserts: [row], deletes: [{ id: 'x' }, { id: 'y' }] },
    cursor: { ...cursor, revision: 9 },
  })
  expect(requests).toEqual(['?window=tail&limit=50', '/changes?sinceRevision=7&fromOrdinal=3'])
})

it('starts from a new window when the server says so', async () => {
  answers['/changes'] = { body: { revision: 9, session, reset: true, messages: [row], window } }
  const load = await loadCloudTranscript(auth, 's', cursor)
  expect(load).toMatchObject({ detail: { id: 's', revision: 9, messages: [row] } })
  expect(load.delta).toBeUndefined()
  expect(load.cursor).toEqual({ revision: 9, ...window, rowFormat: 2 })
})

it('remembers a server that only sends whole transcripts', async () => {
  answers[''] = { body: { ...session, messages: [row] } }
  expect((await loadCloudTranscript(auth, 's', cursor)).cursor).toBeUndefined()
  await loadCloudTranscript(auth, 's', cursor)
  expect(await probeCloudSessionStatus(auth, 's')).toBeNull()
  expect(requests).toEqual([
    '/changes?sinceRevision=7&fromOrdinal=3',
    '?window=tail&limit=50',
    '?window=tail&limit=50',
  ])
})

it.each([
  ['an unknown address', { status: 404, body: {} }, true],
  ['a server error', { status: 500, body: { error: 'x' } }, true],
  ['an answer that is no record', { body: 'a page' }, true],
  ['an answer of the wrong shape', { body: {} }, true],
  ['a refusal with a reason', { status: 404, body: { code: 'GONE' } }, false],
  ['an expired sign-in', { status: 401, body: {} }, false],
  ['a lost connection', new TypeError('Failed to fetch'), false],
])('decides after %s whether to ask for the newest rows', async (_, answer, asksAgain) => {
  answers['/changes'] = answer
  answers[''] = { body: { ...session, messages: [], window } }
  const outcome = await loadCloudTranscript(auth, 's', cursor).then(
    () => true,
    () => false,
  )
  expect([outcome, requests.length]).toEqual([asksAgain, asksAgain ? 2 : 1])
})

it('probes only servers known to answer, and forgets one that no longer does', async () => {
  expect(await probeCloudSessionStatus(auth, 's')).toBeNull()
  expect(requests).toEqual([])

  answers[''] = { body: { ...session, messages: [], window } }
  await loadCloudTranscript(auth, 's')
  answers['/status'] = { body: { revision: 4 } }
  expect(await probeCloudSessionStatus(auth, 's')).toEqual({ revision: 4 })

  answers['/status'] = { status: 401, body: {} }
  await expect(probeCloudSessionStatus(auth, 's')).rejects.toThrow('HTTP 401')

  delete answers['/status']
  expect(await probeCloudSessionStatus(auth, 's')).toBeNull()
  const count = requests.length
  expect(await probeCloudSessionStatus(auth, 's')).toBeNull()
  expect(requests).toHaveLength(count)
})

it('pages backwards while there is more', async () => {
  const page = { messages: [row], window, revision: 7 }
  answers['/messages'] = { body: page }
  expect(await fetchOlderTranscriptPage(auth, 's', cursor)).toEqual(page)
  expect(await fetchOlderTranscriptPage(auth, 's', { ...cursor, hasOlder: false })).toBeNull()
  expect(requests).toEqual(['/messages?before=3&limit=50'])
})

it('knows a cursor of its own row format', () => {
  expect(isCloudTranscriptCursor(cursor)).toBe(true)
  for (const change of [
    { rowFormat: 1 },
    { revision: 1.5 },
    { firstOrdinal: '3' },
    { hasOlder: 1 },
  ]) {
    expect(isCloudTranscriptCursor({ ...cursor, ...change })).toBe(false)
  }
})
