import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { DEFAULT_VAULT_ID as VAULT } from '../wire/messages'
import { SyncMetadataStore } from './metadata-store'

let files: DataFiles
let localItems: Map<string, string>

beforeEach(() => {
  files = createMemoryFiles()
  localItems = stubLocalStorage()
  vi.spyOn(console, 'info').mockReturnValue()
  vi.spyOn(console, 'warn').mockReturnValue()
})

afterEach(() => {
  vi.restoreAllMocks()
})

/** A document that knows `count` files. */
const documentOf = (count: number, syncSeq = 1) => {
  const paths = Array.from({ length: count }, (_, index) => [`${index}.md`, { hash: 'h' }])
  return JSON.stringify({ vaults: { [VAULT]: { syncSeq, files: Object.fromEntries(paths) } } })
}

async function openStore(account: string | null = 'u1') {
  const store = new SyncMetadataStore('prod', files)
  store.setAccount(account)
  await store.whenReady()
  return store
}

const fileCount = (store: SyncMetadataStore) => Object.keys(store.getAllFiles(VAULT)).length

describe('what is known about a path', () => {
  const content = { hash: 'h', size: 1, mtimeMs: 5 }

  it('is kept across starts, whatever the path is called', async () => {
    const store = await openStore()
    expect(store.getFileState(VAULT, 'constructor')).toBeUndefined()
    store.updateFileState(VAULT, 'constructor', { ...content, versionId: 'v1', blobVerified: true })
    store.updateFileState(VAULT, '__proto__', { ...content, versionId: 'v2' })
    store.setSyncSeq(VAULT, 7)
    await vi.waitFor(() => files.stat('users/u1/sync-metadata.json'), 25_000)

    const next = await openStore()
    expect(next.getSyncSeq(VAULT)).toBe(7)
    expect(next.getFileState(VAULT, 'constructor')).toMatchObject({ versionId: 'v1' })
    expect(Object.keys(next.getAllFiles(VAULT))).toEqual(['constructor', '__proto__'])
  })

  it('is on the disk before the user changes a note that has just arrived', async () => {
    const store = await openStore()
    store.setSyncSeq(VAULT, 7)
    await store.whenSaved()
    store.recordSynced(VAULT, 'new/a.md', content, { versionId: 'v1' })
    const write = vi.spyOn(files, 'write')
    await store.whenArrivalSaved('b.md')
    expect(write).not.toHaveBeenCalled()
    await store.whenArrivalSaved('new')
    expect((await openStore()).getFileState(VAULT, 'new/a.md')).toMatchObject({ versionId: 'v1' })
    write.mockClear()
    await store.whenArrivalSaved('new')
    expect(write).not.toHaveBeenCalled()
  })

  it('is unknown where the file is damaged', async () => {
    const entries = '{"a.md":null,"b.md":{"hash":"h"}}'
    const text = `{"vaults":{"other":null,"${VAULT}":{"syncSeq":null,"files":${entries}}}}`
    await files.write('users/u1/sync-metadata.json', text)
    const store = await openStore()
    expect(Object.keys(store.getAllFiles(VAULT))).toEqual(['b.md'])
    expect([store.getSyncSeq(VAULT), store.getSyncSeq('other')]).toEqual([0, 0])
  })

  it('never counts as stored on the server once the server has lost it', async () => {
    const store = await openStore()
    store.updateFileState(VAULT, 'a.md', { ...content, remoteMissing: true, blobVerified: true })
    expect(store.getFileState(VAULT, 'a.md')).toMatchObject({ blobVerified: false })
    store.markForReupload(VAULT, 'a.md')
    expect(store.getFileState(VAULT, 'a.md')).toMatchObject({ deleted: true, remoteMissing: false })
  })

  it('remembers a deletion until the server has been told', async () => {
    const store = await openStore()
    store.markFileDeleted(VAULT, 'a.md', undefined, { pendingRemoteDelete: true })
    expect(store.getFileState(VAULT, 'a.md')).toMatchObject({
      deleted: true,
      versionId: '',
      pendingRemoteDelete: true,
    })
    store.markFileDeleted(VAULT, 'a.md', 'v1')
    expect(store.getFileState(VAULT, 'a.md')).toMatchObject({ deleted: true, versionId: 'v1' })
    expect(store.getFileState(VAULT, 'a.md')?.pendingRemoteDelete).toBeUndefined()
  })
})

describe('saving', () => {
  it('writes once for many changes made in one go, and the newest state of them', async () => {
    const store = await openStore()
    const write = vi.spyOn(files, 'write')
    for (let seq = 1; seq <= 1000; seq += 1) store.setSyncSeq(VAULT, seq)
    await expect.poll(() => write).toHaveBeenCalled()
    await openStore()
    expect(write).toHaveBeenCalledOnce()
    expect(write.mock.calls[0]![1]).toContain('"syncSeq":1000')
  })

  it('leaves time between writes while notes arrive, unless somebody waits for it', async () => {
    const store = await openStore()
    const write = vi.spyOn(files, 'write')
    for (let count = 1; count <= 20; count++) {
      store.updateFileState(VAULT, `${count}.md`, { hash: 'h', size: 1, mtimeMs: 5 })
      await new Promise((resolve) => setTimeout(resolve))
    }
    expect(write.mock.calls.length).toBeLessThan(5)
    await store.whenSaved()
    expect(fileCount(await openStore())).toBe(20)
  })

  it('keeps what two accounts know apart when they change quickly', async () => {
    await files.write('users/u2/sync-metadata.json', documentOf(2))
    const store = await openStore('u1')
    store.setSyncSeq(VAULT, 5)
    store.setAccount('u2')
    store.setAccount('u3')
    store.setAccount('u2')
    store.setSyncSeq(VAULT, 9)
    await store.whenReady()
    expect(fileCount(store)).toBe(2)
    expect(await files.readText('users/u2/sync-metadata.json')).toBe(documentOf(2))
    expect((await openStore('u1')).getSyncSeq(VAULT)).toBe(5)
  })
})

describe('what earlier builds left behind', () => {
  it('is taken from local storage and removed there', async () => {
    localItems.set('orbel_sync_metadata_u1', documentOf(3))
    expect(fileCount(await openStore())).toBe(3)
    expect(localItems.has('orbel_sync_metadata_u1')).toBe(false)
    expect(fileCount(await openStore())).toBe(3)
  })

  it('replaces what the account knows only when the account claims the notes', async () => {
    await files.write('users/u1/sync-metadata.json', documentOf(3))
    await files.write('sync-metadata.json', documentOf(12))
    const store = await openStore()
    expect(fileCount(store)).toBe(3)
    store.adoptLegacyMetadata('u1')
    await store.whenReady()
    expect(fileCount(store)).toBe(12)
    await expect(files.stat('sync-metadata.json')).rejects.toThrow()
  })

  it.each([
    ['further on in the feed', documentOf(0, 0), documentOf(0, 40), 40],
    ['poorer', documentOf(3, 5), documentOf(1, 40), 5],
    ['damaged', documentOf(3, 5), '{"vaults":', 5],
  ])('wins when it knows more: %s', async (_, current, leftover, syncSeq) => {
    await files.write('users/u1/sync-metadata.json', current)
    localItems.set('orbel_sync_metadata', leftover)
    expect((await openStore()).getSyncSeq(VAULT)).toBe(syncSeq)
  })

  it('stays where it is while it cannot be written to its new place', async () => {
    localItems.set('orbel_sync_metadata_u1', documentOf(3))
    vi.spyOn(files, 'write').mockRejectedValue(new Error('disk full'))
    expect(fileCount(await openStore())).toBe(3)
    expect(localItems.has('orbel_sync_metadata_u1')).toBe(true)
  })
})
