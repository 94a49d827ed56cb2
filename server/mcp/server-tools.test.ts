import { afterAll, expect, test } from 'vitest'
import { McpClient } from '@/engine/mcp-client'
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
afterAll(() => server.stop())

test('local chats reach the tools over MCP, and read what went wrong', async () => {
  const client = new McpClient(server.url, device.accessToken, fetch)
  await client.connect()
  expect(client.getTools().map(({ name }) => name)).toContain('math.calculate')
  const call = (expression: string) => client.callTool('math.calculate', { expression })
  expect(await call('7 * 6')).toMatchObject({ content: [{ text: '42' }], isError: false })
  expect(await call('7 *')).toMatchObject({ isError: true })
  await expect(client.callTool('shell', {})).rejects.toThrow('Unknown tool')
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
