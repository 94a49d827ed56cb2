import { expect, it } from 'vitest'
import { HarnessWorkspaceMirror } from './workspace-mirror'

it('a task that is taken back to an earlier message keeps the list of its files', async () => {
  const files = new Map<string, string | Uint8Array>()
  const mirror = new HarnessWorkspaceMirror({
    exists: async (path) => files.has(path),
    deleteDirectory: async () => files.clear(),
    readFileText: async (path) => String(files.get(path) ?? ''),
    writeFileText: async (path, text) => void files.set(path, text),
    writeFile: async (path, bytes) => void files.set(path, bytes),
  })
  const place = { hostDeviceId: 'studio', sessionId: 'trip' }
  const fileOf = (path: string) => ({ path, bytes: 2, updatedAt: '2026-05-01' })
  const readFile = async (_: string, path: string) => ({
    ...fileOf(path),
    content: 'Hi',
    encoding: 'utf8' as const,
  })
  const download = (item = mirror.getItems(place)[0]) =>
    item && mirror.ensureDownloaded({ ...place, item, readFile })

  await mirror.sync({ ...place, artifacts: [fileOf('a.md'), fileOf('b.md')] })
  await download()
  await mirror.clear(place)
  expect(await mirror.cachedItem(place, 'a.md')).toBeNull()
  await download()
  expect(mirror.getItems(place)).toMatchObject([
    { path: 'a.md', downloadState: 'ready' },
    { path: 'b.md', downloadState: 'pending' },
  ])
})
