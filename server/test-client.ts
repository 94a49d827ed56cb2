import { setTimeout as delay } from 'node:timers/promises'
import { vi } from 'vitest'
import { WebSocket } from 'ws'
import type { MobileClient } from '@/client/mobile-client'
import { type ClientParts, openClient } from '@/client/open-client'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import type { OrbelServer } from './orbel-server'
import { DEMO_PASSWORD } from './test-server'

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

/** What the next start of the app finds on the same phone. */
export async function restartTestClient(): Promise<TestClient> {
  const { client, ...parts } = openClient(await loadCredentials(getHost().credentials))
  return { ...client, ...parts }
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

/**
 * Lets what the server answers under a path arrive late, and so out of date. Gives the function
 * that ends it.
 */
export function delayAnswers(path: string, delayMs: () => number): () => void {
  const send = fetch
  const sending = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, options) => {
    const answer = await send(input, options)
    if (String(input).includes(path)) await delay(delayMs())
    return answer
  })
  return () => sending.mockRestore()
}

/** Lets waits of one length take another. Gives the function that ends it. */
export function shortenWaits(fromMs: number, toMs: number): () => void {
  const wait = setTimeout
  const waitLess = (run: () => void, ms?: number, ...args: []) =>
    wait(run, ms === fromMs ? toMs : ms, ...args)
  const waiting = vi.spyOn(globalThis, 'setTimeout').mockImplementation(waitLess as typeof wait)
  return () => waiting.mockRestore()
}
