import { afterEach, expect, test, vi } from 'vitest'
import type { MiniprogRequest } from '@/api/miniprog/host-api'
import type { MiniprogHostResponse } from '@/api/miniprog/requests'
import { SIGNED_OUT } from '@/client/account/auth-records'
import type { AppMessage } from '../bridge/bridge-messages'
import { miniprogServicesFor } from '../miniprog-services'
import { OpenProgram } from './open-program'

const manifest = { pkg: 'own', name: 'Own', version: '1', pages: ['main'], hosts: ['web'] }
const slots = { token: 'T', env: 'E', theme: 'S' }

let program: OpenProgram
afterEach(() => program.end())

/** With a page on screen whose calls the service never answers. */
async function openProgram() {
  const asked: string[] = []
  async function miniprogRequest({ method, path }: MiniprogRequest): Promise<MiniprogHostResponse> {
    if (path.endsWith('/call')) {
      asked.push(method)
      return new Promise(() => {})
    }
    return {
      ok: true,
      data: { manifest, updatedAt: '1', page: 'main', html: '', slots, host: 'web' },
    }
  }
  const services = miniprogServicesFor({ miniprogRequest, getAuthStateSync: () => SIGNED_OUT })
  const facts = { t: (key: string) => key, locale: 'en', zone: {}, onBack: () => {} }
  program = new OpenProgram(services, {
    pkg: 'own',
    host: 'web',
    compact: true,
    facts: () => facts as never,
  })
  program.start()
  await vi.waitUntil(() => program.session.store.get().load, 25_000)
  const { token } = program.session.store.get().load!
  const heard: AppMessage[] = []
  const send = (message: object) =>
    program.receive({ __orbel: token, ...message }, (answer) => heard.push(answer))
  return { asked, heard, send }
}

test('a page that calls without end keeps some hundred calls open, and hears so', async () => {
  const { asked, heard, send } = await openProgram()
  for (let id = 0; id < 10_000; id++) send({ type: 'call', id, method: 'data.read' })
  expect(asked).toHaveLength(500)
  expect(heard).toHaveLength(9500)
  expect(heard.at(-1)).toMatchObject({ id: 9999, error: { code: 'RATE_LIMITED' } })
})

test('a page that leads to another with what no page could hold stays, and hears so', async () => {
  const { heard, send } = await openProgram()
  const { load } = program.session.store.get()
  send({ type: 'call', id: 1, method: 'ui.navigate', params: { page: 'main', query: { id: 1n } } })
  await vi.waitUntil(() => heard.length > 0, 25_000)
  expect(heard).toMatchObject([{ id: 1, error: {} }])
  expect(program.session.store.get().load).toBe(load)
})

test('what a page writes down is cut, whatever it calls it, and nothing that is no text fails the app', async () => {
  const { send } = await openProgram()
  const long = 'x'.repeat(100_000)
  send({ type: 'error', where: long, message: long })
  send({ type: 'call', id: 1, method: long })
  send({ type: 'call', id: 2, method: 'log', params: { text: long } })
  send({ type: 'call', id: 3, method: 'ui.navigate', params: { page: long } })
  const noText = { toString: 1, valueOf: 1 }
  send({ type: 'error', where: noText, message: noText })
  await vi.waitUntil(() => program.screen.get().log.length === 6, 25_000)
  for (const { text } of program.screen.get().log) expect(text.length).toBeLessThanOrEqual(600)
})

test('a page leads to the settings from its own place only', async () => {
  const { send } = await openProgram()
  program.chooseTab('debug')
  send({ type: 'call', id: 1, method: 'secrets.open' })
  expect(program.screen.get().tab).toBe('debug')
  program.chooseTab('app')
  send({ type: 'call', id: 2, method: 'secrets.open' })
  expect(program.screen.get().tab).toBe('settings')
})
