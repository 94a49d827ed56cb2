import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { CloudAuth } from '@/api/http/client-headers'
import { type OrbelServer, startOrbelServer } from './orbel-server'
import type { Settings } from './settings'

export const DEMO_PASSWORD = 'demo-password'

const CONNECT_MS = 60_000

/**
 * Each request has a connection of its own, and `fetch` allows ten seconds for one to come about: too few
 * where a busy machine holds up the test and its server together. Node offers no other way to say so.
 */
function connectPatiently(): void {
  const dispatcher = Symbol.for('undici.globalDispatcher.1')
  // The first use of what belongs to `fetch` provides it.
  void globalThis.Request
  const Agent = Reflect.get(globalThis, dispatcher).constructor
  Reflect.set(globalThis, dispatcher, new Agent({ connect: { timeout: CONNECT_MS } }))
}
connectPatiently()

/** A server of a test's own: a free port, an empty state folder, a model that answers at once. */
export async function startTestServer(changes: Partial<Settings> = {}): Promise<OrbelServer> {
  const folder = changes.stateFolder ?? mkdtempSync(join(tmpdir(), 'orbel-server-'))
  const server = await startOrbelServer({
    port: 0,
    stateFolder: folder,
    pages: 'none',
    demoPassword: DEMO_PASSWORD,
    modelPace: 0,
    faults: true,
    ...changes,
  })
  return {
    ...server,
    async stop() {
      await server.stop()
      if (!changes.stateFolder) rmSync(folder, { recursive: true, force: true })
    },
  }
}

export interface SignedInDevice extends CloudAuth {
  modelKey: string
  /** Sends a request with the device's token; resolves to the answer's status and JSON. */
  send(method: string, path: string, body?: unknown): Promise<{ status: number; data: unknown }>
}

/** Signs a device in with one of the demo accounts. */
export async function signInTo(
  server: Pick<OrbelServer, 'url'>,
  { username = 'demo', deviceId = 'test-device' } = {},
): Promise<SignedInDevice> {
  const request = async (method: string, path: string, body: unknown, headers = {}) => {
    const response = await fetch(server.url + path, {
      method,
      headers: { 'content-type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
    })
    const text = await response.text()
    return { status: response.status, data: text ? JSON.parse(text) : null }
  }
  const credentials = { username, password: DEMO_PASSWORD, deviceId }
  const { data } = await request('POST', '/api/client/login', credentials)
  return {
    webUrl: server.url,
    accessToken: data.accessToken,
    deviceId,
    modelKey: data.liteLlmKey,
    send: (method, path, body) =>
      request(method, path, body, { authorization: `Bearer ${data.accessToken}` }),
  }
}
