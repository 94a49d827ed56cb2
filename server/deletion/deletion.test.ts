import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { normalizeAccountDeletionRequest } from '@/api/account/deletion'
import { signInTo, startTestServer } from '../test-server'

const P = '/api/account/deletion-request'
const DAY_MS = 24 * 60 * 60 * 1000

afterEach(() => vi.useRealTimers())

test('an account goes after the days of thought, unless its owner thinks again', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-deletion-'))
  let server = await startTestServer({ stateFolder })
  const demo = await signInTo(server)
  const local = await signInTo(server, { username: 'local' })
  expect(await demo.send('GET', P)).toMatchObject({ status: 404 })
  expect(await demo.send('POST', P, { confirmUsername: 'me' })).toMatchObject({ status: 400 })

  for (const device of [demo, local]) await device.send('POST', P, { confirm: 'DELETE' })
  const { data } = await demo.send('GET', P)
  expect(normalizeAccountDeletionRequest(data)).toMatchObject({
    status: 'pending',
    coolingDays: 15,
  })
  expect(await local.send('POST', `${P}/cancel`, {})).toMatchObject({ status: 200 })
  expect(await local.send('GET', P)).toMatchObject({ status: 404 })
  await server.stop()
  const [{ id }] = JSON.parse(readFileSync(join(stateFolder, 'accounts.json'), 'utf8'))
  expect(existsSync(join(stateFolder, id))).toBe(true)

  vi.useFakeTimers({ now: Date.now() + 16 * DAY_MS, toFake: ['Date'] })
  server = await startTestServer({ stateFolder })
  expect((await signInTo(server)).accessToken).toBeUndefined()
  expect((await signInTo(server, { username: 'local' })).accessToken).toBeTruthy()
  await server.stop()
  expect(existsSync(join(stateFolder, id))).toBe(false)
  rmSync(stateFolder, { recursive: true })
})
