import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { CloudAuth } from '@/api/http/client-headers'
import { forgetAllMediaUrls } from '@/api/media/media-url-cache'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { VaultFileSystem } from '../files/vault-file-system'
import { CloudWorkspaceMirror } from './cloud-workspace-mirror'

const ids = { localSessionId: 'c1', serverSessionId: 'server-1' }
const FOLDER = 'users/u1/workspace/sessions/c1'

/** What the server holds: the list of files and, under their refs, the contents. */
let listing: { enabled: boolean; artifacts: TurnArtifact[]; snapshots: unknown[] }
let contents: Map<string, string>
let requests: string[]
let auth: CloudAuth | null
let files: DataFiles
let workspaceFS: VaultFileSystem
let mirror: CloudWorkspaceMirror
let changes: string[]

const file = (name: string, { text = name, mimeType = 'text/markdown' } = {}): TurnArtifact => {
  const artifact = {
    id: name,
    path: `/workspace/${name}`,
    ref: `ref-${name}-${text}`,
    mimeType,
    bytes: text.length,
    source: 'file',
    createdAt: 'day 0',
    updatedAt: `after ${text}`,
  }
  contents.set(artifact.ref, text)
  return artifact
}

/** A new start of the app finds the same files. */
function startMirror(): void {
  mirror = new CloudWorkspaceMirror({
    workspaceFS,
    sessionWorkspaceRoot: (id) => `sessions/${id}`,
    getAuth: () => auth,
    onArtifactsChanged: (_, items) =>
      changes.push(items.map((item) => `${item.id} ${item.downloadState}`).join(', ')),
  })
}

async function answer(input: RequestInfo | URL): Promise<Response> {
  const url = new URL(String(input))
  requests.push(url.pathname)
  if (url.pathname.endsWith('/artifacts')) return Response.json(listing)
  const ref = url.searchParams.get('ref')
  if (ref) return Response.json({ url: `https://files/${ref}` })
  const text = contents.get(decodeURIComponent(url.pathname.slice(1)))
  return text === undefined ? new Response('gone', { status: 404 }) : new Response(text)
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.stubGlobal('fetch', answer)
  forgetAllMediaUrls()
  listing = { enabled: true, artifacts: [], snapshots: [] }
  contents = new Map()
  requests = []
  changes = []
  auth = { webUrl: 'https://server', accessToken: `token-${Math.random()}`, deviceId: 'd' }
  files = createMemoryFiles()
  setHost(createMemoryHost({ files }))
  workspaceFS = new VaultFileSystem('prod', 'workspace')
  workspaceFS.setRootDir('users/u1/workspace')
  startMirror()
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const copies = async () =>
  (await workspaceFS.listFiles('sessions/c1')).filter((entry) => !entry.isDirectory).length
const states = () => changes.at(-1)
/** Ends with the downloads; the reconcile itself ends before them. */
const settled = () =>
  vi.waitFor(async () => {
    expect(states()).not.toMatch(/pending|downloading|error/)
    const manifest = JSON.parse(await files.readText(`${FOLDER}/.mirror-manifest.json`))
    expect(manifest.artifacts).toHaveLength(listing.artifacts.length)
  }, 25_000)

describe('reconciling', () => {
  it('gives the list first, then copies what is new, and after a restart only what changed', async () => {
    listing.artifacts = [file('b.md'), file('a.md'), file('clip.mp4')]
    const items = await mirror.reconcileSession(ids)
    expect(items.map((item) => `${item.id} ${item.downloadState}`)).toEqual([
      'a.md pending',
      'b.md pending',
      'clip.mp4 remote',
    ])
    await settled()
    expect(await files.readText(`${FOLDER}/a.md`)).toBe('a.md')
    expect(await copies()).toBe(2)

    startMirror()
    changes = []
    requests = []
    listing.artifacts = [file('b.md', { text: 'new text' }), file('a.md'), file('clip.mp4')]
    await mirror.reconcileSession(ids)
    await settled()
    expect(changes[0]).toBe('a.md ready, b.md pending, clip.mp4 remote')
    expect(await files.readText(`${FOLDER}/b.md`)).toBe('new text')
    expect(requests.filter((path) => path.includes('ref-'))).toHaveLength(1)
  })

  it('follows a file that moved, and removes every copy when the server lists none', async () => {
    listing.artifacts = [file('a.md')]
    await mirror.reconcileSession(ids)
    await settled()
    listing.artifacts = [{ ...file('a.md'), path: '/workspace/b/a.md' }]
    await mirror.reconcileSession(ids)
    await settled()
    expect(await files.readText(`${FOLDER}/b/a.md`)).toBe('a.md')
    expect(await copies()).toBe(1)

    listing.enabled = false
    expect(await mirror.reconcileSession(ids)).toEqual([])
    await expect.poll(() => copies()).toBe(0)
  })

  it('runs once more, however many ask during a run', async () => {
    listing.artifacts = [file('a.md')]
    const asked = await Promise.all([1, 2, 3].map(() => mirror.reconcileSession(ids)))
    expect(new Set(asked).size).toBe(1)
    await expect.poll(() => requests.filter((path) => path.endsWith('s'))).toHaveLength(2)
    await settled()
    expect(requests.filter((path) => path.endsWith('/artifacts'))).toHaveLength(2)
  })

  it('keeps the list when the server cannot be reached, and empties it when signed out', async () => {
    listing.artifacts = [file('a.md')]
    await mirror.reconcileSession(ids)
    await settled()
    vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
    expect(await mirror.reconcileSession(ids)).toHaveLength(1)
    await expect.poll(() => console.warn).toHaveBeenCalled()
    auth = null
    await expect.poll(() => mirror.reconcileSession(ids)).toEqual([])
    expect(await copies()).toBe(1)
  })

  it('writes nothing into the workspaces of the next account', async () => {
    listing.artifacts = [file('a.md'), file('b.md'), file('c.md')]
    await mirror.reconcileSession(ids)
    workspaceFS.setRootDir('users/u2/workspace')
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(await workspaceFS.listFiles()).toEqual([])
  })
})

it('does not let a delivered file take the place of its own records', async () => {
  const records = '{"version":1,"artifacts":[null]}'
  const artifact = file('.mirror-manifest.json', { text: records })
  await mirror.upsertAndDownload({ localSessionId: 'c1', artifact })
  startMirror()
  listing.artifacts = [artifact, file('a.md')]
  const items = await mirror.reconcileSession(ids)
  expect(items.map(({ id }) => id)).toEqual(['.mirror-manifest.json', 'a.md'])
})

describe('changes of a running turn', () => {
  const upsert = (artifact: TurnArtifact) =>
    mirror.upsertAndDownload({ localSessionId: 'c1', artifact, messageId: 'm1' })

  it('are copied one by one, and a file that moved leaves nothing behind', async () => {
    await upsert(file('a.md'))
    const items = await upsert({ ...file('a.md'), path: '/workspace/b/a.md' })
    expect(items).toMatchObject([
      { id: 'a.md', downloadState: 'ready', localPath: 'b/a.md', messageId: 'm1' },
    ])
    expect(await copies()).toBe(1)
    await mirror.deleteArtifact({ localSessionId: 'c1', artifact: items[0]! })
    expect([await copies(), mirror.getItems('c1')]).toEqual([0, []])
  })

  it('let no late copy replace a newer text or bring back a deleted file', async () => {
    const arrive: (() => void)[] = []
    vi.stubGlobal('fetch', async (input: string) => {
      const response = await answer(input)
      if (input.startsWith('https://files/')) {
        await new Promise<void>((resolve) => arrive.push(resolve))
      }
      return response
    })
    const beginCopy = async (artifact: TurnArtifact) => {
      const copied = upsert(artifact)
      const index = arrive.length
      await expect.poll(() => arrive).toHaveLength(index + 1)
      return async () => {
        arrive[index]!()
        await copied
      }
    }
    const deleted = file('b.md')
    const finishDeleted = await beginCopy(deleted)
    await mirror.deleteArtifact({ localSessionId: 'c1', artifact: deleted })
    const finishOlder = await beginCopy(file('a.md', { text: 'older' }))
    const finishNewer = await beginCopy(file('a.md', { text: 'newer' }))
    for (const finish of [finishNewer, finishOlder, finishDeleted]) await finish()

    expect(await files.readText(`${FOLDER}/a.md`)).toBe('newer')
    expect(mirror.getItems('c1')).toMatchObject([{ updatedAt: 'after newer' }])
    expect((await files.list(FOLDER)).map(({ name }) => name)).toEqual([
      '.mirror-manifest.json',
      'a.md',
    ])
  })

  it('keep the reply of each file that a list without replies names at the same time', async () => {
    const holds: { path: string; release: () => void }[] = []
    vi.stubGlobal('fetch', async (input: string) => {
      const response = await answer(input)
      const path = new URL(input).pathname
      await new Promise<void>((release) => holds.push({ path, release }))
      return response
    })
    const release = async (part: string) => {
      await expect.poll(() => holds.some(({ path }) => path.includes(part))).toBe(true)
      const index = holds.findIndex(({ path }) => path.includes(part))
      holds.splice(index, 1)[0]!.release()
    }
    const [early, late] = [file('early.md'), file('late.md')]
    listing.artifacts = [early]
    const listed = mirror.reconcileSession(ids)
    const lateCopy = upsert(late)
    await expect.poll(() => states()).toBe('late.md downloading')
    await release('/artifacts')
    await listed
    await expect.poll(() => states()).toContain('early.md downloading')
    const earlyCopy = upsert(early)
    for (const part of ['/media', '/media', 'ref-early', 'ref-late']) await release(part)
    await Promise.all([earlyCopy, lateCopy])

    const told = [early, late].map(({ id }) => ({ id, downloadState: 'ready', messageId: 'm1' }))
    expect(mirror.getItems('c1')).toMatchObject(told)
    expect(requests.filter((path) => path.includes('ref-'))).toHaveLength(2)

    vi.stubGlobal('fetch', answer)
    startMirror()
    const commented = file('early.md', { text: 'with comments' })
    await mirror.upsertAndDownload({ localSessionId: 'c1', artifact: commented })
    expect(mirror.getItems('c1')).toMatchObject([told[0]])
  })

  it('keep the reply of a file whose copy the app did not live to see', async () => {
    vi.stubGlobal('fetch', (input: string) =>
      input.startsWith('https://files/') ? new Promise(() => undefined) : answer(input),
    )
    const artifact = file('a.md')
    void upsert(artifact)
    await expect.poll(() => files.list(FOLDER).catch(() => [])).toHaveLength(1)

    vi.stubGlobal('fetch', answer)
    startMirror()
    listing.artifacts = [artifact]
    await mirror.reconcileSession(ids)
    await settled()
    expect(mirror.getItems('c1')).toMatchObject([{ downloadState: 'ready', messageId: 'm1' }])
  })

  it('are given up when nothing is heard of a copy, and of the second try either', async () => {
    vi.useFakeTimers()
    let tries = 0
    vi.stubGlobal('fetch', (input: string) => {
      if (!input.startsWith('https://files/')) return answer(input)
      tries += 1
      return new Promise(() => undefined)
    })
    const copied = upsert(file('a.md'))
    const text = mirror.readArtifactText({ localSessionId: 'c1', ref: 'ref-b.md' })
    const failed = expect(text).rejects.toThrow('silent')
    await vi.advanceTimersByTimeAsync(59_000)
    expect([states(), tries]).toEqual(['a.md downloading', 2])
    await vi.advanceTimersByTimeAsync(61_000)
    expect(await copied).toMatchObject([{ downloadState: 'error' }])
    await failed
    expect(tries).toBe(4)
  })

  it.each([
    ['/workspace', 'Invalid workspace path'],
    ['/workspace/../x', 'Invalid workspace path'],
    ['/workspace/lost.md', 'HTTP download failed: 404 gone'],
  ])('report why %s could not be copied', async (path, downloadError) => {
    const artifact = { ...file('a.md'), path }
    if (path.endsWith('lost.md')) contents.clear()
    expect(await upsert(artifact)).toMatchObject([{ downloadState: 'error', downloadError }])
  })

  it('leave sound and film on the server until a page beside them is opened', async () => {
    await upsert(file('site/clip.mp4'))
    await upsert(file('song.mp3'))
    expect([states(), await copies()]).toEqual(['site/clip.mp4 remote, song.mp3 remote', 0])
    await mirror.downloadMediaBeside({ localSessionId: 'c1', htmlPath: 'site/index.html' })
    expect([states(), await copies()]).toEqual(['site/clip.mp4 ready, song.mp3 remote', 1])
  })
})

it('reads a text from its copy, and from the server when there is none', async () => {
  const [copied, other] = [file('a.md'), file('b.md')]
  await mirror.upsertAndDownload({ localSessionId: 'c1', artifact: copied })
  await files.write(`${FOLDER}/a.md`, 'the copy')
  const read = (ref: string) => mirror.readArtifactText({ localSessionId: 'c1', ref })
  expect(await read(copied.ref)).toBe('the copy')
  expect(await read(other.ref)).toBe('b.md')
  contents.clear()
  await expect(read(other.ref)).rejects.toThrow('Download failed (404)')
  auth = null
  await expect(read(other.ref)).rejects.toThrow('Not signed in')
})

it('reads a long text to its end, however slowly it arrives', async () => {
  vi.useFakeTimers()
  const parts = ['Once ', 'upon ', 'a time']
  const slowly = new ReadableStream({
    async pull(stream) {
      await new Promise((arrive) => setTimeout(arrive, 50_000))
      const part = parts.shift()
      if (part) stream.enqueue(new TextEncoder().encode(part))
      else stream.close()
    },
  })
  vi.stubGlobal('fetch', async (input: string) =>
    input.startsWith('https://files/') ? new Response(slowly) : answer(input),
  )
  const text = mirror.readArtifactText({ localSessionId: 'c1', ref: 'ref-story.md' })
  await vi.advanceTimersByTimeAsync(300_000)
  expect(await text).toBe('Once upon a time')
})
