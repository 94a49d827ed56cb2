import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, onTestFinished, TestRunner, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { MobileClient } from '@/client/mobile-client'
import { type ClientParts, openClient } from '@/client/open-client'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import type { OrbelServer } from './orbel-server'
import type { Settings } from './settings'
import { DEMO_PASSWORD, startTestServer } from './test-server'

/**
 * As in a browser, a connection that fails unheard ends nothing else, and what follows from one message
 * is done before the next one comes.
 */
class BrowserSocket extends WebSocket {
  constructor(url: string) {
    super(url, { allowSynchronousEvents: false })
    this.on('error', () => {})
  }
}

/** What the screens may call, and the parts behind it. */
export type TestClient = MobileClient & Omit<ClientParts, 'client'>

/** The whole client on a new phone, whose files, secrets and local storage are in memory. */
export function startTestClient(): Promise<TestClient> {
  for (const level of ['log', 'debug', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  vi.stubGlobal('WebSocket', BrowserSocket)
  stubLocalStorage()
  setHost(createMemoryHost())
  return restartTestClient()
}

/** A server and a phone that is signed in to it, for all tests of a file. */
export async function startServerAndClient(settings?: Partial<Settings>) {
  const server = await startTestServer(settings)
  const client = await startTestClient()
  await signIn(client, server)
  afterAll(async () => {
    await client.logout()
    await server.stop()
  })
  return { server, client }
}

/** What the next start of the app finds on the same phone. */
export async function restartTestClient(): Promise<TestClient> {
  const { client, ...parts } = openClient(await loadCredentials(getHost().credentials))
  return { ...client, ...parts, sendChat: (...message) => heard(client.sendChat(...message)) }
}

/** A test that fails leaves its messages on their way: how they end must not fail the whole run. */
function heard<Result>(sending: Promise<Result>): Promise<Result> {
  sending.catch(() => undefined)
  return sending
}

/** Signs in as a demo user, and waits until the account's chats and notes are there. */
export async function signIn(
  client: MobileClient,
  server: Pick<OrbelServer, 'url'>,
  username = 'demo',
): Promise<void> {
  const answer = await client.login(username, DEMO_PASSWORD, server.url)
  if (answer.error) throw new Error(answer.error)
}

/** What a test puts in the place of a global function ends with that test; else the file ends it. */
function replaceGlobal<Name extends 'fetch' | 'setTimeout'>(
  name: Name,
  replacementOf: (original: (typeof globalThis)[Name]) => unknown,
): () => void {
  const original = globalThis[name]
  const giveBack = () => void Object.assign(globalThis, { [name]: original })
  Object.assign(globalThis, { [name]: replacementOf(original) })
  if (TestRunner.getCurrentTest()) onTestFinished(giveBack)
  return giveBack
}

/**
 * Lets what the server answers under a path arrive late, and so out of date. Gives the function
 * that ends it before the test does.
 */
export function delayAnswers(path: string, delayMs: () => number): () => void {
  return replaceGlobal('fetch', (send) => async (...request: Parameters<typeof fetch>) => {
    const answer = await send(...request)
    if (String(request[0]).includes(path)) await delay(delayMs())
    return answer
  })
}

/** Lets the next request to a path arrive twice: a browser repeats one whose connection broke. */
export function sendTwice(path: string): void {
  const stop = replaceGlobal('fetch', (send) => async (...request: Parameters<typeof fetch>) => {
    if (!String(request[0]).endsWith(path)) return send(...request)
    stop()
    await send(...request)
    return send(...request)
  })
}

/** Lets waits of one length take another. Gives the function that ends it before the test does. */
export function shortenWaits(fromMs: number, toMs: number): () => void {
  return replaceGlobal(
    'setTimeout',
    (wait) =>
      (run: () => void, ms?: number, ...args: []) =>
        wait(run, ms === fromMs ? toMs : ms, ...args),
  )
}
