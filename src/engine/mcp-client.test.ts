import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonObject } from '@/foundation/values/json-values'
import { McpClient } from './mcp-client'

type Answer = (message: JsonObject, headers: Headers) => Response | Promise<Response>

const answers: Record<string, Answer> = {}
const sent: { method: unknown; headers: Headers }[] = []

const reply = (result: unknown, headers?: Record<string, string>) =>
  Response.json({ result }, { headers })

function createClient(): McpClient {
  return new McpClient('https://server', '', async (_, { body = '', headers }) => {
    const message = JSON.parse(body)
    sent.push({ method: message.method, headers: new Headers(headers) })
    return answers[message.method]?.(message, new Headers(headers)) ?? new Response()
  })
}

const methods = () => sent.map(({ method }) => method)

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()
  sent.length = 0
  answers.initialize = () => reply({ protocolVersion: 'x' }, { 'Mcp-Session-Id': 's1' })
  answers['tools/list'] = () => reply({ tools: [{ name: 'search' }] })
})
afterEach(() => {
  vi.useRealTimers()
})

const settle = () => vi.advanceTimersByTimeAsync(0)

test('a connection lists the tools and calls them under its session', async () => {
  const client = createClient()
  await expect(client.callTool('search', {})).rejects.toThrow('MCP client is not connected')
  client.setFeatures(['b', 'a', 'a'])
  client.updateCredentials('https://server', 'token', 'phone')
  client.updateCredentials('https://server', 'token')
  await settle()
  expect(methods()).toEqual(['initialize', 'notifications/initialized', 'tools/list'])
  expect(client.getTools()).toEqual([{ name: 'search' }])

  answers['tools/call'] = ({ params }) => reply({ content: [{ type: 'text', text: params }] })
  const args = { query: 'x' }
  expect(await client.callTool('search', args)).toEqual({
    content: [{ type: 'text', text: { name: 'search', arguments: args } }],
  })
  expect(Object.fromEntries(sent.at(-1)!.headers)).toMatchObject({
    authorization: 'Bearer token',
    'mcp-session-id': 's1',
    'x-orbel-device-id': 'phone',
    'x-orbel-mcp-features': 'a,b',
  })
})

test('a server without sessions, or with one that it goes on with, serves as well', async () => {
  const client = createClient()
  answers.initialize = () =>
    new Response('data: {"error":{"message":"Server already initialized"}}')
  client.updateCredentials('https://server', 'token')
  await settle()
  expect(methods()).toEqual(['initialize', 'tools/list'])
  expect(sent.at(-1)?.headers.has('mcp-session-id')).toBe(false)
})

test('tools that a broken line has kept from being listed come when the app asks again', async () => {
  const client = createClient()
  const list = answers['tools/list']!
  answers['tools/list'] = () => new Response('', { status: 502 })
  client.updateCredentials('https://server', 'token')
  await settle()
  expect(client.getTools()).toEqual([])
  answers['tools/list'] = list
  client.updateCredentials('https://server', 'token')
  await settle()
  expect(client.getTools()).toEqual([{ name: 'search' }])
})

test('calls go on in a new session, each once, when the server has forgotten theirs', async () => {
  const client = createClient()
  client.updateCredentials('https://server', 'token')
  await settle()
  let living = 's2'
  answers.initialize = () => reply({ protocolVersion: 'x' }, { 'Mcp-Session-Id': 's2' })
  answers['tools/call'] = (_, headers) =>
    headers.get('mcp-session-id') === living ? reply({}) : new Response('', { status: 404 })
  sent.length = 0
  expect(await Promise.all([client.callTool('search', {}), client.callTool('search', {})])).toEqual(
    [{}, {}],
  )
  expect(methods().toSorted()).toEqual([
    'initialize',
    'notifications/initialized',
    ...Array(4).fill('tools/call'),
    'tools/list',
  ])

  living = 'none'
  sent.length = 0
  await expect(client.callTool('search', {})).rejects.toThrow('MCP tools/call failed (404)')
  expect(methods().filter((method) => method === 'tools/call')).toHaveLength(2)

  // Whoever signs out meanwhile must not be connected again.
  answers['tools/call'] = () => {
    client.disconnect()
    return new Response('', { status: 404 })
  }
  sent.length = 0
  await expect(client.callTool('search', {})).rejects.toThrow('404')
  expect(methods()).toEqual(['tools/call'])
})

test('a failed connection is tried again eleven times, and says each time that the account is refused', async () => {
  const client = createClient()
  const onAuthFailure = vi.fn()
  client.setAuthFailureHandler(onAuthFailure)
  answers.initialize = () => Response.json({ code: 'AUTH_EXPIRED' }, { status: 401 })
  client.updateCredentials('https://server', 'token')
  await vi.advanceTimersByTimeAsync(1000 + 2000)
  expect(sent).toHaveLength(3)
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(sent).toHaveLength(12)
  expect(onAuthFailure).toHaveBeenCalledTimes(12)
  expect(onAuthFailure).toHaveBeenLastCalledWith({ code: 'AUTH_EXPIRED' })
})

test('what an abandoned connection still answers changes nothing', async () => {
  const client = createClient()
  const onAuthFailure = vi.fn()
  client.setAuthFailureHandler(onAuthFailure)
  const late: ((response: Response) => void)[] = []
  answers.initialize = () => new Promise((resolve) => late.push(resolve))
  client.updateCredentials('https://server', 'first')
  client.updateCredentials('https://server', 'second')
  client.disconnect()
  late[0]?.(Response.json({ code: 'AUTH_EXPIRED' }, { status: 401 }))
  late[1]?.(reply({ protocolVersion: 'x' }))
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(methods()).toEqual(['initialize', 'initialize'])
  expect(client.getTools()).toEqual([])
  expect(onAuthFailure).not.toHaveBeenCalled()
})
