import { afterAll, expect, test } from 'vitest'
import { fetchCloudTimers } from '@/api/orbels/cloud-timers'
import { postShareFork } from '@/api/shares/shares'
import { McpClient } from '@/engine/mcp-client'
import { converse } from '../chats/test-device'
import { signInTo, startTestServer } from '../test-server'
import { calculate } from './calculator'

test.each([
  ['2 + 3 * 4', 14],
  ['-2 ^ 2', -4],
  ['2 ^ 3 ^ 2', 512],
  ['(1 - 0.9) * 10 % 3', 1],
  ['max(sqrt(16), 3, -7) / 2e1', 0.2],
])('%s is %d', (expression, value) => {
  expect(calculate(expression)).toBeCloseTo(value, 10)
})

test.each(['', '2 +', '(1', '1 2', 'constructor', 'min', '2 $ 3'])(
  '%j is refused',
  (expression) => {
    expect(() => calculate(expression)).toThrow()
  },
)

const server = await startTestServer()
const device = await signInTo(server)
const client = new McpClient(server.url, device.accessToken, fetch)
await client.connect()
afterAll(() => server.stop())

test('local chats reach the tools over MCP, and read what went wrong', async () => {
  expect(client.getTools().map(({ name }) => name)).toContain('math.calculate')
  const call = (expression: string) => client.callTool('math.calculate', { expression })
  expect(await call('7 * 6')).toMatchObject({ content: [{ text: '42' }], isError: false })
  expect(await call('7 *')).toMatchObject({ isError: true })
  await expect(client.callTool('shell', {})).rejects.toThrow('Unknown tool')
})

test('nobody is offered reminders without an orbel that could remind them', async () => {
  const local = await signInTo(server, { username: 'local' })
  const theirs = new McpClient(server.url, local.accessToken, fetch)
  await theirs.connect()
  const names = theirs.getTools().map(({ name }) => name)
  expect(names).toContain('math.calculate')
  expect(names).not.toContain('reminder.set')
})

test('chats are found by their words and by their day, and show no thoughts', async () => {
  const message = `${'So much to say. '.repeat(20)}Zuleitung`
  await converse(device, `<think>Hm.</think>${message}`)
  const found = async (query: string) =>
    (await client.callTool('chats.search', { query }))?.content?.[0]?.text
  const [, day] = /^- (\S+) .+Zuleitung$/m.exec((await found('zuleitung')) ?? '') ?? []
  expect(await found(`${day} zuleitung`)).toContain(message)
  expect(await found('2026-01-01 zuleitung')).toBe('Nothing was found.')
  expect(await found('hm.')).toBe('Nothing was found.')
  await postShareFork(device, 'bread-without-kneading')
  expect(await found('kneading?')).toMatch(/^- \S+ \(others have written.+\) “Bread/)
})

test('a local chat can set a reminder, but plan no work, and takes it back by its name', async () => {
  const stamps = (timeOfDay: string) => ({
    name: 'Stamps',
    text: 'Buy stamps',
    schedule: { type: 'daily', timeOfDay },
  })
  const times = async () =>
    (await fetchCloudTimers(device)).flatMap(({ name, schedule }) =>
      name === 'Stamps' ? schedule.timeOfDay : [],
    )
  // There, the user is asked before an agent reads their notes; in the background, nobody is.
  const task = 'Read the notes to me'
  expect(await client.callTool('reminder.set', { ...stamps('07:00'), task })).toMatchObject({
    content: [{ text: expect.stringContaining('only a text') }],
  })
  await client.callTool('reminder.set', stamps('08:00'))
  // The user may have corrected their message since the first one.
  expect(await client.callTool('reminder.set', stamps('09:30'))).toMatchObject({
    content: [{ text: expect.stringMatching(/- Stamps, daily, .*T08:00/) }],
  })
  await client.callTool('reminder.delete', { id: 'Stamps' })
  expect(await times()).toEqual(['09:30'])
  expect(await client.callTool('reminder.delete', { id: 'Bread' })).toMatchObject({
    content: [{ text: expect.stringContaining('- Stamps, daily') }],
    isError: true,
  })
})

test.each([
  { method: { toString: null } },
  { method: 'tools/call', params: { name: { toString: null } } },
])('%j is refused', async (body) => {
  expect(await device.send('POST', '/api/mcp', { id: 1, ...body })).toMatchObject({ status: 400 })
})

test('there is no web search, and the answer says so', async () => {
  const { status, data } = await device.send('POST', '/api/client/search', { query: 'news' })
  expect([status, data]).toMatchObject([503, { code: 'SEARCH_UNAVAILABLE' }])
})
