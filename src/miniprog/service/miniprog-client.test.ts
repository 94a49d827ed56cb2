/*
 * Checks the client against a mocked host: what it makes of odd answers, which addresses it
 * builds, and how failures come out. An answer is queued first, then the client is called, and the
 * request that went out can be read back from the mock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MiniprogRequest } from '@/api/miniprog/host-api'
import { isServerOutdated, MiniprogClientError, upgradeReportOf } from './client-error'
import { createMiniprogClient } from './miniprog-client'

const miniprogRequest = vi.fn()
const client = createMiniprogClient({ miniprogRequest })
/**
 * Serves a single request, so each call of the client needs its own answer queued before it.
 */
const answer = (data: unknown) => miniprogRequest.mockResolvedValueOnce({ ok: true, data })
const sent = () => miniprogRequest.mock.lastCall?.[0] as MiniprogRequest

// Also drops answers left in the queue, which would otherwise be served to the next test.
beforeEach(() => miniprogRequest.mockReset())

test('one odd record ends nothing, and an answer without any is none', async () => {
  // Two of the four have no usable package and fall out. The last one stays, and only its
  // unreadable name and hosts are lost.
  answer({
    apps: [null, { pkg: 'units' }, { name: 'No package' }, { pkg: 'b', hosts: 'web', name: 7 }],
  })
  const nothing = { version: '', description: '', hosts: [], errors: [] }
  expect(await client.list()).toEqual([
    { pkg: 'units', ...nothing },
    { pkg: 'b', ...nothing },
  ])
  // An unknown status costs the whole run, an unreadable pending only that member.
  answer({
    runs: [
      { runId: 'a', status: 'dreaming' },
      { runId: 'b', status: 'running', pending: 1 },
    ],
  })
  expect(await client.listTasks('units')).toEqual([
    { runId: 'b', status: 'running', createdAt: '', goal: '', steps: 0 },
  ])
  answer({ publisher: { handle: {}, namespace: 'me', canChange: true } })
  expect(await client.publisher()).toEqual({ handle: '', namespace: 'me', canChange: true })
  answer({
    host: 'web',
    items: [
      { name: 'ai', status: 'ok' },
      { name: 'net', status: 'sometimes' },
    ],
  })
  const { items } = await client.capabilities('units', 'web')
  expect(items).toEqual([{ name: 'ai', status: 'ok' }, { name: 'net' }])
  answer({})
  const noAnswer = { code: 'NETWORK_ERROR', status: 0 }
  await expect(client.list()).rejects.toMatchObject(noAnswer)
  // The key is there, though its value is undefined. That counts as a broken answer, while an
  // answer without the key would mean that no file was chosen.
  const miniprogImportPackage = async () => ({ ok: true as const, data: { app: undefined } })
  const importing = createMiniprogClient({ miniprogImportPackage }).importPackage()
  await expect(importing, 'No choice of the user').rejects.toMatchObject(noAnswer)
})

test('names travel as parts of an address, and only what is given is asked', async () => {
  answer({ grants: [] })
  // The slash must not open another part of the path, nor the ampersand another parameter.
  await client.revoke('a/b', 'My notes & more')
  expect(sent()).toEqual({
    method: 'DELETE',
    path: '/api/client/miniapp/apps/a%2Fb/grants?path=My%20notes%20%26%20more',
  })
  answer({})
  await client.deleteApp('units')
  expect(sent().path).toBe('/api/client/miniapp/apps/units')
  answer({ runs: [] })
  await client.activeTasks('units', 'x y')
  expect(sent().path).toBe('/api/client/miniapp/apps/units/tasks?active=1&exclusive=x%20y')
})

test('refusals keep their code, and a server that knows no programs is told apart', async () => {
  const fail = async (failure: object) => {
    miniprogRequest.mockResolvedValueOnce({ ok: false, error: 'No', ...failure })
    return client.list().catch((error) => error)
  }
  // A failure without a code gets HTTP_ERROR, which together with 404 marks the server as
  // outdated; a code of its own rules that out.
  expect(isServerOutdated(await fail({ status: 404 }))).toBe(true)
  expect(isServerOutdated(await fail({ status: 404, code: 'NOT_FOUND' }))).toBe(false)
  // The name loses its line breaks to one space, and the character that turns the direction of
  // writing is replaced by a visible one.
  const detail = {
    upgrade: { token: 't', name: 'Units\n\n\u202Eafe', installed: {}, incoming: {} },
  }
  expect(upgradeReportOf(await fail({ status: 409, code: 'UPGRADE_RISK', detail }))).toMatchObject({
    token: 't',
    name: 'Units \uFFFDafe',
    samePublisher: false,
    incoming: { publisher: { kind: 'unknown' } },
  })
  expect(upgradeReportOf(await fail({ status: 409, code: 'OPK_PKG_EXISTS', detail }))).toBeNull()

  // A host without members still gives a client; the refusal comes with the call.
  const less = createMiniprogClient({})
  await expect(less.list()).rejects.toMatchObject({ code: 'UNSUPPORTED' })
  await expect(less.importPackage()).rejects.toBeInstanceOf(MiniprogClientError)
})
