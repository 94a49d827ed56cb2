import { rmSync } from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServer } from '../../test-server'

test('the pages of the development mode keep to their sources, and away from the state', async () => {
  // Else the libraries would be prepared anew, under the feet of a development server that runs.
  vi.stubEnv('NODE_ENV', 'development')
  onTestFinished(() => void vi.unstubAllEnvs())
  const stateFolder = 'test-results/state-beside-pages'
  onTestFinished(() => rmSync(stateFolder, { recursive: true }))
  const server = await startTestServer({ stateFolder, pages: 'dev' })
  onTestFinished(server.stop)
  server.save()

  const statusOf = async (path: string) => (await fetch(server.url + path)).status
  expect(await statusOf('/src/foundation/build-config.ts')).toBe(200)
  expect(await statusOf(`/${stateFolder}/accounts.json`)).toBe(403)
})
