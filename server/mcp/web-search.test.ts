import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { McpClient } from '@/engine/mcp-client'
import { converse, signInWithEndpoint } from '../chats/test-device'
import { searchWeb } from './web-search'

const found = (title: string, url: string) => ({ title, url, content: `${title}.`, engine: 'x' })
const FOUND = { results: [found('No page', 'magnet:?xt=1'), found('A', 'https://a.example')] }

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

/** What the service answers to a search; elsewhere, it has pages for everybody. */
let answer: [status: number, body: unknown] = [200, FOUND]
const asked: Record<string, string>[] = []
const service = createServer((request, response) => {
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://localhost')
  asked.push(Object.fromEntries(searchParams))
  const [status, body] = pathname === '/search' ? answer : [200, FOUND]
  if (!status) return collectGarbage()
  response.writeHead(status, { location: '/elsewhere' }).end(JSON.stringify(body))
})
await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve))
const searchUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}/search`
afterAll(() => service.close())

test('agents search the web, those on the device by either way', async () => {
  const { device } = await signInWithEndpoint({ searchUrl })
  const client = new McpClient(device.webUrl, device.accessToken, fetch)
  await client.connect()
  const args = { query: 'tea & cake', count: 1, freshness: 'oneWeek' }
  const results = [{ title: 'A', url: 'https://a.example', content: 'A.' }]
  const { content } = await client.callTool('search.web', args)
  expect(JSON.parse(content?.[0]?.text ?? '')).toEqual(results)
  const { data } = await device.send('POST', '/api/client/search', args)
  expect(data).toEqual({ results })
  const question = { q: 'tea & cake', format: 'json', time_range: 'week' }
  expect(asked).toEqual([question, question])
})

test.each([
  [403, 'Forbidden', 'must name "json"'],
  [302, '', 'status 302'],
  [200, { hello: 'world' }, 'no results'],
  [200, { results: [], unresponsive_engines: [['x', 'CAPTCHA']] }, 'x: CAPTCHA'],
])('a search that ends with %j and %j has failed', async (status, body, reason) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answer = [status, body]
  const { signal } = new AbortController()
  await expect(searchWeb(searchUrl, { query: '!!g tea' }, signal)).rejects.toThrow(reason)
})

test('a search without an answer ends in time, and with the reply', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  answer = [0, '']
  const reply = new AbortController()
  const search = () => searchWeb(searchUrl, { query: 'tea' }, reply.signal)
  const late = expect(search()).rejects.toThrow("doesn't answer")
  await vi.waitUntil(() => asked.at(-1)?.q === 'tea')
  vi.advanceTimersByTime(15_000)
  await late
  const stopped = expect(search()).rejects.toThrow('aborted')
  reply.abort()
  await stopped
})

test.each([{ searchUrl }, {}])(
  'agents in the cloud know whether they can: %j',
  async (settings) => {
    const { endpoint, device } = await signInWithEndpoint(settings)
    await converse(device, 'What is new?')
    const [{ tools = [], messages } = { messages: [] }] = endpoint.requests
    const canSearch = 'searchUrl' in settings
    expect(tools.some((tool) => tool.function.name === 'search_web')).toBe(canSearch)
    expect(String(messages[0]?.content).includes("can't look anything up")).toBe(!canSearch)
  },
)
