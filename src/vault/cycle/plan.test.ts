/*
 * Checks the decisions of planSyncCycle on a single path at a time. Small builders make the local
 * file, the record of the last sync and the change from the server, and plan adds defaults for all
 * else, so a case names only what matters to it. The first table compares the kinds of steps; the
 * later tests also look at the versions that uploads and deletions refer to.
 */
import { describe, expect, it } from 'vitest'
import type { SyncFileState } from '../records/metadata-document'
import type { RemoteChange } from '../wire/messages'
import { planSyncCycle, type SyncKnowledge, type SyncStep } from './plan'
import { EMPTY_CONTENT_SHA256, type LocalFileState } from './rules/content-rules'

/**
 * A letter stands for a text: equal letters mean equal content. The size of 3 keeps these files
 * from counting as empty.
 */
const local = (hash: string): LocalFileState => ({ hash, size: 3, mtimeMs: 1 })
/**
 * Needs both the hash and the size, since the plan tests emptiness by size against a download and
 * by hash against a deletion.
 */
const empty: LocalFileState = { hash: EMPTY_CONTENT_SHA256, size: 0, mtimeMs: 1 }

/**
 * A settled record: with blobVerified set, an unchanged note needs no step. Its version is v1 and
 * that of a change is v2, so a change is news unless a case says otherwise.
 */
const synced = (hash: string, changes: Partial<SyncFileState> = {}): SyncFileState => ({
  ...local(hash),
  versionId: 'v1',
  deleted: false,
  remoteMissing: false,
  blobVerified: true,
  ...changes,
})

/**
 * The empty path is a placeholder; plan puts in the path of the case.
 */
const remote = (hash: string, changes: Partial<RemoteChange> = {}): RemoteChange => ({
  path: '',
  versionId: 'v2',
  hash,
  size: 3,
  deleted: false,
  ...changes,
})

/**
 * The three collections are left out because a case gives at most one entry for each, as a plain
 * value.
 */
interface Known extends Partial<Omit<SyncKnowledge, 'local' | 'cached' | 'changes'>> {
  path?: string
  here?: LocalFileState
  cached?: SyncFileState
  change?: RemoteChange
}

/**
 * The remaining fields are spread last, so a case can replace any default, such as the empty set
 * of folders.
 */
function plan({ path = 'a.md', here, cached, change, ...known }: Known): SyncStep[] {
  return planSyncCycle({
    local: new Map(here ? [[path, here]] : []),
    cached: cached ? { [path]: cached } : {},
    changes: new Map(change ? [[path, { ...change, path }]] : []),
    leftOut: new Set(),
    folders: new Set(),
    isWholeFeed: false,
    isServerSetBack: false,
    keptSeq: 0,
    // By default no version counts as an unconfirmed upload from here.
    isOwnVersion: () => false,
    hasSyncedBefore: true,
    isPrivate: false,
    maxFileBytes: 1000,
    ...known,
  })
}

const deletion = { deleted: true }
/**
 * A name that the path rules take for a conflict copy: edits to it stay here while it has a live
 * record.
 */
const COPY = 'a.sync-conflict-x.md'

// Three cases differ only in a detail. A file without a record meets a deletion: after an earlier
// sync it counts as new and goes up. In a first sync, the same text as the deleted one is deleted
// here too, but an empty note is kept and goes up, since equal empty texts prove nothing.
describe('one path gets one step', () => {
  // An expected undefined means no step at all. For the blocked folder, the names around
  // 'ideas/2026/plan.md' are 'ideas/2026' and 'ideas'; the second is among the files left out, so
  // the download gives way to 'skip-taken'. The file too large has 1001 bytes against a limit of
  // 1000.
  it.each<[string, Known, string | undefined]>([
    ['nothing has changed', { here: local('A'), cached: synced('A') }, undefined],
    ['a new note', { here: local('A') }, 'upload'],
    ['an edited note', { here: local('B'), cached: synced('A') }, 'upload'],
    ['the same text on both sides', { here: local('A'), change: remote('A') }, 'bind'],
    [
      'a newer text on the server',
      { here: local('A'), cached: synced('A'), change: remote('B') },
      'download',
    ],
    ['a note that only the server has', { change: remote('A') }, 'download'],
    [
      'two texts that know nothing of each other',
      { here: local('A'), change: remote('B') },
      'upload',
    ],
    [
      'edits on both sides',
      { here: local('B'), cached: synced('A'), change: remote('C') },
      'upload',
    ],
    [
      'an emptied file over a text',
      { here: empty, cached: synced('A'), change: remote('B') },
      'download',
    ],
    ['a file too large for this device', { change: remote('A', { size: 1001 }) }, 'skip-large'],
    [
      'a note whose name a folder has here',
      { folders: new Set(['a.md']), change: remote('A') },
      'skip-taken',
    ],
    [
      'a note in a folder whose name a file has here',
      { path: 'ideas/2026/plan.md', leftOut: new Set(['ideas']), change: remote('A') },
      'skip-taken',
    ],

    ['deleted here', { cached: synced('A') }, 'delete-remote'],
    ['deleted here, newer on the server', { cached: synced('A'), change: remote('B') }, 'download'],
    [
      'deleted there',
      { here: local('A'), cached: synced('A'), change: remote('A', deletion) },
      'delete-local',
    ],
    [
      'deleted there, edited here',
      { here: local('B'), cached: synced('A'), change: remote('A', deletion) },
      'upload',
    ],
    ['deleted there, never here', { change: remote('A', deletion) }, 'note-deletion'],
    [
      'deleted there, put back here',
      { here: local('A'), cached: synced('A', deletion), change: remote('A', deletion) },
      'upload',
    ],
    [
      'a new note where one was deleted',
      { here: local('A'), change: remote('A', deletion) },
      'upload',
    ],
    [
      'deleted there, in a version that came again with an older state of the server',
      {
        here: local('A'),
        cached: synced('A', { earlierVersions: ['v1', 'v0'] }),
        change: remote('A', { ...deletion, versionId: 'v1' }),
      },
      'delete-local',
    ],
    [
      'the same in a first sync',
      { here: local('A'), change: remote('A', deletion), hasSyncedBefore: false },
      'delete-local',
    ],
    [
      'a new empty note where one was deleted',
      { here: empty, change: remote(EMPTY_CONTENT_SHA256, deletion), hasSyncedBefore: false },
      'upload',
    ],
    [
      'missing in the whole feed of the server',
      { here: local('A'), cached: synced('A'), isWholeFeed: true },
      'upload',
    ],

    [
      'an empty note under a new name',
      { here: empty, cached: synced(EMPTY_CONTENT_SHA256, { versionId: '', ...deletion }) },
      'upload',
    ],
    [
      'a conflict copy, edited',
      { path: COPY, here: local('B'), cached: synced('A', { blobVerified: false }) },
      undefined,
    ],
    [
      'a conflict copy, moved',
      { path: COPY, here: local('A'), cached: synced('A', { versionId: '', ...deletion }) },
      'upload',
    ],
    ['a conflict copy, settled', { path: COPY, cached: synced('A') }, 'delete-remote'],

    [
      'a text that the server may lack',
      { here: local('A'), cached: synced('A', { blobVerified: false }) },
      'verify',
    ],
    [
      'the same in private mode',
      { here: local('A'), cached: synced('A', { blobVerified: false }), isPrivate: true },
      'download',
    ],
    [
      'a text that the server has lost',
      { here: local('A'), cached: synced('A', { blobVerified: false, remoteMissing: true }) },
      undefined,
    ],
    ['unreadable here', { cached: synced('A'), leftOut: new Set(['a.md']) }, undefined],
  ])('%s', (_, known, expected) => {
    // Compares the whole list, so a second step for the same path would fail as well.
    expect(plan(known).map(({ kind }) => kind)).toEqual(expected ? [expected] : [])
  })
})

describe('a server with an older state than it had', () => {
  // Text C is at v3 here, after v1 and v2. A change at v2 is therefore an older state, and the
  // upload builds on v2, which the server holds now. Version x is in no record, so that upload
  // keeps v3 as its base.
  const now = synced('C', { versionId: 'v3', earlierVersions: ['v1', 'v2'] })
  // In the last case both sides hold text C at v3, yet the record says deleted. Binding them would
  // leave the note at the version whose deletion may still arrive, so it goes up again.
  it.each<[string, Known, object]>([
    [
      'gets the newer text over one that was replaced here',
      { here: local('C'), cached: now, change: remote('B') },
      { kind: 'upload', baseVersionId: 'v2' },
    ],
    [
      'keeps a text that was never here, beside ours',
      { here: local('C'), cached: now, change: remote('X', { versionId: 'x' }) },
      { kind: 'upload', baseVersionId: 'v3' },
    ],
    [
      'takes no note along that was written anew after its deletion',
      { here: local('C'), cached: now, change: remote('A', deletion) },
      { kind: 'upload', baseVersionId: 'v2' },
    ],
    [
      'brings back no note that was deleted here',
      { cached: { ...now, deleted: true }, change: remote('B') },
      { kind: 'delete-remote', versionId: 'v2' },
    ],
    [
      'gives a deleted note that was put back a new version: another device may delete the old one',
      {
        here: local('C'),
        cached: { ...now, deleted: true },
        change: remote('C', { versionId: 'v3' }),
      },
      { kind: 'upload', baseVersionId: 'v3' },
    ],
  ])('%s', (_, known, expected) => {
    // The list must hold exactly one step, but only the fields named in the case are compared.
    expect(plan({ ...known, isServerSetBack: true })).toMatchObject([expected])
  })
})

it('goes on from an upload of its own that was never confirmed', () => {
  // The server reports v2, which the record at v1 does not know; isOwnVersion alone marks it as
  // sent from here.
  const known = { isOwnVersion: () => true, change: remote('B') }
  // Text A equals the record, which would otherwise mean a download of B. As v2 is our own, A goes
  // up on top of it.
  const [backToOld] = plan({ ...known, here: local('A'), cached: synced('A') })
  expect(backToOld).toMatchObject({ kind: 'upload', baseVersionId: 'v2' })
  // The deletion must name v2, the version that the server holds, and not v1 from the record.
  const [deleted] = plan({ ...known, cached: synced('A', deletion) })
  expect(deleted).toMatchObject({ kind: 'delete-remote', versionId: 'v2' })
})

it('bases an upload on the version that the text stems from', () => {
  // The edit began at v1, so that stays the base although the server is at v2. The mark in the
  // record becomes the intent of the upload.
  const edited = { here: local('B'), cached: synced('A', { replaceCanonical: true }) }
  expect(plan({ ...edited, change: remote('C') })).toMatchObject([
    { baseVersionId: 'v1', intent: 'replace_canonical' },
  ])
  // A note put back still stems from v1 while the server holds a live v2.
  const putBack = { here: local('B'), cached: synced('A', deletion) }
  expect(plan({ ...putBack, change: remote('C') })).toMatchObject([{ baseVersionId: 'v1' }])
  // Once v2 is itself a deletion, the note builds on that, the last thing deleted.
  expect(plan({ ...putBack, change: remote('C', deletion) })).toMatchObject([
    { baseVersionId: 'v2' },
  ])
})
