import { describe, expect, it } from 'vitest'
import type { SyncFileState } from '@/vault/records/metadata-document'
import {
  assertValidDownloadBody,
  EMPTY_CONTENT_SHA256,
  resolveMaxSyncFileBytes,
  shouldTreatBlobProbeAsPresent,
} from './content-rules'
import { resolveSyncCursorAfterPull, shouldSkipPrivateSyncRetry } from './cursor-rules'
import {
  planConflictCanonicalRestore,
  shouldDeleteRemoteAfterLocalRemoval,
  shouldEnqueueDiffUpload,
  shouldFetchRemoteFileLocally,
  shouldFollowRemoteTombstone,
} from './file-rules'
import {
  canonicalPathFromConflictPath,
  isPathAffectedByVaultDelete,
  isSyncablePath,
  isSyncConflictPath,
  prioritizeByPath,
} from './path-rules'

const synced = (changes: Partial<SyncFileState> = {}): SyncFileState => ({
  hash: 'old',
  size: 3,
  mtimeMs: 1,
  versionId: 'v1',
  deleted: false,
  remoteMissing: false,
  blobVerified: true,
  ...changes,
})
const local = (hash: string, size = 3) => ({ hash, size, mtimeMs: 1 })
const emptyLocal = local(EMPTY_CONTENT_SHA256, 0)
const remote = (versionId: string, changes = {}) => ({
  path: 'a.md',
  versionId,
  hash: versionId,
  size: 3,
  ...changes,
})

describe('paths', () => {
  it.each([
    ['a/b.md', true],
    ['a/.hidden/b.md', false],
    ['../a.md', false],
    ['a//b.md', false],
    ['note.md.sync-tmp', false],
    ['note.md.sync-upload-tmp', false],
    ['', false],
  ])('%j takes part in the sync: %s', (path, expected) => {
    expect(isSyncablePath(path)).toBe(expected)
  })

  it.each([
    ['notes/plan.sync-conflict-phone2.md', 'notes/plan.md'],
    ['notes/plan.md', undefined],
    ['notes/.sync-conflict-x', undefined],
    ['a.sync-conflict-1/b.md', undefined],
  ])('%s is a conflict copy of %s', (path, canonical) => {
    expect(canonicalPathFromConflictPath(path)).toBe(canonical)
  })

  it('knows a conflict copy whose note cannot be named', () => {
    expect(isSyncConflictPath('notes/.sync-conflict-x')).toBe(true)
  })

  it.each([
    ['ab/c.md', 'a', true, false],
    ['a/c.md', 'a/', true, true],
    ['a/c.md', 'a', false, false],
    ['a', 'a', false, true],
  ])('%s goes with the deletion of %s (folder: %s): %s', (path, deleted, isFolder, expected) => {
    expect(isPathAffectedByVaultDelete(path, deleted, isFolder)).toBe(expected)
  })

  it.each([
    ['b', ['b/1.md', 'b/c/2.md', 'a.md', 'bc.md']],
    ['bc.md', ['bc.md', 'a.md', 'b/1.md', 'b/c/2.md']],
    [undefined, ['a.md', 'b/1.md', 'bc.md', 'b/c/2.md']],
  ])('put what the user looks at first: %s', (priority, expected) => {
    const items = ['a.md', 'b/1.md', 'bc.md', 'b/c/2.md'].map((path) => ({ path }))
    expect(prioritizeByPath(items, priority).map(({ path }) => path)).toEqual(expected)
  })
})

describe('the cursor after a pull', () => {
  const changes = (count: number, highest: number) =>
    Array.from({ length: count }, (_, index) => ({ path: `${index}`, seq: highest - index }))

  it.each([
    ['a full page that leads nowhere', changes(1000, 10), 50, { cursor: 10, truncated: true }],
    ['a full page', changes(1000, 1010), 5000, { cursor: 1010, truncated: true }],
    ['the last page', changes(3, 30), 25, { cursor: 30, truncated: false }],
    ['an empty page', [], 25, { cursor: 25, truncated: false }],
    ['a server that lost its count', [], 3, { cursor: 10, truncated: false }],
  ])('%s', (_, page, responseSyncSeq, expected) => {
    const pull = { previousSyncSeq: 10, responseSyncSeq, changes: page, limit: 1000 }
    expect(resolveSyncCursorAfterPull(pull)).toEqual(expected)
  })
})

it.each([
  ['a minute ago', 60_000, false, true],
  ['a minute ago, and the user asks', 60_000, true, false],
  ['ten minutes ago', 600_000, false, false],
  ['by a clock that was wrong', -600_000, false, false],
])('a failure of the private sync %s', (_, ago, manual, waits) => {
  const failure = { failedAt: 0, lastAttemptAt: 1_000_000 - ago }
  expect(shouldSkipPrivateSyncRetry(failure, 1_000_000, undefined, { manual })).toBe(waits)
})

describe('transferred content', () => {
  it.each([
    [0, undefined, undefined, 'HTTP download returned empty body for a.md'],
    [0, 120, undefined, 'HTTP download returned empty body for a.md (expected 120 bytes)'],
    [5, 120, undefined, 'HTTP download size mismatch for a.md: got 5, expected 120'],
    [0, undefined, EMPTY_CONTENT_SHA256, undefined],
    [5, undefined, undefined, undefined],
  ])('%s bytes where %s are expected', (received, size, hash, message) => {
    const check = () => assertValidDownloadBody('a.md', received, size, hash)
    if (message) expect(check).toThrow(message)
    else expect(check).not.toThrow()
  })

  it.each([
    [416, 500, true],
    [416, 0, false],
    [200, 0, true],
    [206, undefined, true],
    [404, 500, false],
    [500, 500, false],
  ])('a probe answered %s for %s bytes finds the file: %s', (status, size, expected) => {
    expect(shouldTreatBlobProbeAsPresent(status, size)).toBe(expected)
  })

  it.each([
    [{ maxSyncFileBytes: 1000.7 }, 1000],
    [{ maxSyncFileBytes: 0 }, 20_971_520],
    [null, 20_971_520],
  ])('the limit of %j is %s bytes', (storage, limit) => {
    expect(resolveMaxSyncFileBytes(storage)).toBe(limit)
  })
})

describe('a local file', () => {
  it.each([
    ['new', local('new'), undefined, undefined, true],
    ['new and empty', emptyLocal, undefined, undefined, false],
    ['unchanged', local('old'), synced(), undefined, false],
    ['edited', local('new'), synced(), undefined, true],
    ['edited like the server', local('v2'), synced(), remote('v2'), false],
    ['emptied', emptyLocal, synced(), undefined, true],
    ['emptied while the server holds text', emptyLocal, synced(), remote('v2'), false],
    ['put back after its deletion', local('old'), synced({ deleted: true }), undefined, true],
  ])('%s is uploaded: %s', (_, localState, cached, remoteChange, expected) => {
    const file = { path: 'a.md', localState, cached, remoteChange, hasSyncedBefore: true }
    expect(shouldEnqueueDiffUpload(file)).toBe(expected)
    expect(shouldEnqueueDiffUpload({ ...file, path: 'a.sync-conflict-x.md' })).toBe(false)
  })

  it.each([
    ['unchanged', local('old'), synced(), true],
    ['edited', local('new'), synced(), false],
    ['unknown but of the deleted text', local('gone'), undefined, true],
    ['unknown', local('new'), undefined, false],
  ])('%s goes when it was deleted on the server: %s', (_, localState, cached, expected) => {
    const remoteTombstone = remote('v1', { deleted: true, hash: 'gone' })
    expect(shouldFollowRemoteTombstone({ localState, cached, remoteTombstone })).toBe(expected)
  })

  it.each([
    ['a newer version', synced(), remote('v2'), true],
    ['the version it has', synced(), remote('v1'), false],
    ['a deletion', synced(), remote('v2', { deleted: true }), false],
    ['a version after its deletion', synced({ deleted: true }), remote('v2'), true],
  ])('is replaced by %s: %s', (_, cached, remoteChange, expected) => {
    const file = { path: 'a.md', localPresent: true, cached, remoteChange }
    expect(shouldFetchRemoteFileLocally({ ...file, locallyModified: false })).toBe(expected)
    expect(shouldFetchRemoteFileLocally({ ...file, locallyModified: true })).toBe(false)
  })
})

describe('a file that is gone here', () => {
  it.each([
    ['synced', synced(), undefined, true],
    ['synced, while the server moved on', synced(), remote('v2'), false],
    ['never uploaded', synced({ versionId: '' }), undefined, false],
    ['lost by the server', synced({ remoteMissing: true }), undefined, false],
    ['deleted and told so', synced({ deleted: true }), undefined, false],
    [
      'deleted, not told yet',
      synced({ deleted: true, pendingRemoteDelete: true }),
      undefined,
      true,
    ],
    ['deleted, yet on the server again', synced({ deleted: true }), remote('v1'), true],
  ])('%s is deleted on the server: %s', (_, cached, remoteChange, expected) => {
    const file = { path: 'a.md', localPresent: false, cached, remoteChange }
    expect(shouldDeleteRemoteAfterLocalRemoval(file)).toBe(expected)
  })
})

it.each([
  [{ canonicalDeleted: true, currentVersionId: 'v3' }, { kind: 'canonical_deleted' }],
  [{ serverVersionId: 'v3' }, { kind: 'download', versionId: 'v3' }],
  [{}, { kind: 'download', versionId: 'v2' }],
])('after a conflict answered with %j the note becomes %j', (beginUploadResponse, expected) => {
  const remoteChanges = [remote('v1', { deleted: true }), remote('v2')]
  const answer = { path: 'a.md', beginUploadResponse, remoteChanges }
  expect(planConflictCanonicalRestore(answer)).toEqual(expected)
  expect(planConflictCanonicalRestore({ ...answer, remoteChanges: [] }).kind).toBe(
    Object.keys(beginUploadResponse).length ? expected.kind : 'missing_version',
  )
})
