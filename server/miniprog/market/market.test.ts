import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { signInTo, startTestServer } from '../../test-server'
import { serviceOf } from '../test-programs'

const server = await startTestServer()
const service = serviceOf(await signInTo(server))
afterAll(() => server.stop())

test('a program that came with the account gets its updates from the market once it is installed there', async () => {
  const { data } = await service.send('GET', '/market/places/upgrade')
  const agreed = { token: data.upgrade.token, acceptRisk: false }
  await service.send('POST', '/market/places/upgrade', agreed)
  const { installed } = (await service.send('GET', '/market/places')).data.app
  expect(installed).toMatchObject([{ pkg: 'places', fromMarket: true }])
})

test('a program of the market is installed with its sample data, changed and brought back', async () => {
  await service.send('DELETE', '/apps/habits')
  const installed = async () => (await service.send('GET', '/market/habits')).data.app.installed
  expect(await installed()).toEqual([])
  const { data } = await service.send('POST', '/market/habits/install', { seed: true })
  expect(data.app).toMatchObject({ pkg: 'habits', dataFiles: 1 })
  expect(await installed()).toEqual([
    { pkg: 'habits', fromMarket: true, update: false, modified: false },
  ])
  const { data: habits } = await service.call('habits', 'data.read', { name: 'habits.json' })
  expect(habits.value).toHaveLength(2)

  const taken = await service.send('POST', '/market/habits/install', { seed: false })
  expect(taken.data).toMatchObject({
    code: 'OPK_PKG_EXISTS',
    detail: { suggestion: 'habits-2', upgrade: { samePublisher: true, relation: 'reinstall' } },
  })
  const { upgrade } = taken.data.detail
  const again = { token: upgrade.token, acceptRisk: false }
  expect((await service.send('POST', '/market/habits/upgrade', again)).status).toBe(200)
  expect((await service.send('GET', '/market/nothing')).data.code).toBe('NOT_FOUND')
})

test('a program of the market is still one of its own after the server has started anew', async () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-market-'))
  const inOneRun = async (use: (service: ReturnType<typeof serviceOf>) => Promise<unknown>) => {
    const run = await startTestServer({ stateFolder })
    await use(serviceOf(await signInTo(run)))
    await run.stop()
  }
  await inOneRun(async (service) => {
    await service.send('DELETE', '/apps/habits')
    await service.send('POST', '/market/habits/install', {})
  })
  await inOneRun(async (service) => {
    const { installed } = (await service.send('GET', '/market/habits')).data.app
    expect(installed).toMatchObject([{ pkg: 'habits', fromMarket: true }])
  })
  rmSync(stateFolder, { recursive: true })
})
