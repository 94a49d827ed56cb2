/*
 * These tests drive a `Vault` over in-memory rows by sending it requests and passing each answer
 * through `readSyncReply`. `begin` asks for a place, `finish` hands over the bytes and commits
 * them, and `upload` does both and insists on success. Each test gets a fresh vault with tiny
 * limits, so sizes can be counted in letters. The clock `now` is shared by the tests and moves
 * only when one of them pushes it forward.
 */
import { createHash } from 'node:crypto'
import { beforeEach, describe, expect, it } from 'vitest'
import { canonicalPathFromConflictPath } from '@/vault/cycle/rules/path-rules'
import type { SyncOp } from '@/vault/wire/messages'
import { type AnySyncReply, readSyncReply } from '@/vault/wire/replies'
import { MemoryRows } from './simulation/memory-rows'
import { Vault } from './vault'
import { VaultRecord } from './vault-record'

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

let vault: Vault
/**
 * Not reset between tests. That does no harm, since deadlines are counted from the moment an
 * upload begins.
 */
let now = 0

beforeEach(() => {
  let ids = 0
  const contents = new Map<string, Uint8Array<ArrayBuffer>>()
  const store = {
    read: (versionId: string) => contents.get(versionId),
    write: (versionId: string, content: Uint8Array<ArrayBuffer>) =>
      void contents.set(versionId, content),
    remove: (versionId: string) => void contents.delete(versionId),
  }
  const world = {
    now: () => now,
    newId: () => `v${++ids}`,
    totalBytes: 100,
    maxFileBytes: 50,
    transferOf: (versionId: string) => ({ url: `http://server/${versionId}` }),
  }
  vault = new Vault(new VaultRecord(new MemoryRows(), 'vault', 'run', () => now), store, world)
})

const ask = (op: SyncOp, fields: object): AnySyncReply =>
  readSyncReply(vault.answer({ op, ...fields }))

/**
 * `baseHash` is the hash of the text being sent, so a text equal to the stored one raises no
 * conflict. `text.length` equals the size in bytes only for plain ASCII, so test texts should stay
 * ASCII.
 */
const begin = (path: string, text: string, fields: object = {}) =>
  ask('begin_upload', { path, baseHash: hashOf(text), size: text.length, ...fields })

/**
 * After a conflict the ticket belongs to the copy's path, and a commit that names the note's own
 * path would get `UPLOAD_TICKET_INVALID`.
 */
function finish({ versionId = '', conflictPath }: AnySyncReply, path: string, text: string) {
  vault.receive(versionId, new TextEncoder().encode(text))
  const content = { hash: hashOf(text), size: text.length }
  return ask('commit', { path: conflictPath ?? path, versionId, ...content })
}

/** Returns the version that the server now has. */
function upload(path: string, text: string, baseVersionId?: string): string {
  const begun = begin(path, text, { baseVersionId })
  expect(finish(begun, path, text)).toMatchObject({ status: 200 })
  return begun.versionId ?? ''
}

describe('an upload', () => {
  it('replaces only the text that it was based on', () => {
    const first = upload('a.md', 'one')
    const second = upload('a.md', 'two', first)
    const conflict = begin('a.md', 'three', { baseVersionId: first })
    expect(conflict).toMatchObject({
      status: 409,
      conflict: true,
      conflictReason: 'concurrent_edit',
      currentVersionId: second,
    })
    expect(canonicalPathFromConflictPath(conflict.conflictPath ?? '')).toBe('a.md')
    // The intent changes only the reason that is given; the outdated base is still a conflict.
    const chosen = begin('a.md', 'three', { baseVersionId: first, intent: 'replace_canonical' })
    expect(chosen.conflictReason).toBe('canonical_changed_since_promote')
    // No base is named here, but the stored text is already 'two', so there is nothing to lose.
    expect(begin('a.md', 'two')).toMatchObject({ status: 200 })
  })

  it('finds the conflict copy of an earlier attempt', () => {
    upload('notes/a.b', 'one')
    const conflict = begin('notes/a.b', 'two')
    finish(conflict, 'notes/a.b', 'two')
    expect(begin('notes/a.b', 'two').conflictPath).toBe(conflict.conflictPath)
    // Copies are remembered by path and hash together, so another text gets a copy of its own.
    expect(begin('notes/a.b', 'three').conflictPath).not.toBe(conflict.conflictPath)
  })

  it('brings back a deleted note, but not over the head of whoever deleted a newer one', () => {
    const first = upload('a.md', 'one')
    const second = upload('a.md', 'two', first)
    ask('delete', { path: 'a.md', baseVersionId: second })
    // The deleted row still carries the second version, so a client that knows only the first
    // learns that it missed an edit.
    expect(begin('a.md', 'x', { baseVersionId: first })).toMatchObject({
      status: 409,
      canonicalDeleted: true,
    })
    // Without a base the upload counts as a new note, and with the deleted version as base the
    // client knew what was deleted. Both may take the path.
    expect(begin('a.md', 'x')).toMatchObject({ status: 200 })
    expect(begin('a.md', 'x', { baseVersionId: second })).toMatchObject({ status: 200 })
  })

  it.each([
    ['too large', 'a.md', 51, 413],
    ['too much for what is left', 'a.md', 41, 413],
    ['fitting', 'a.md', 40, 200],
    ['hidden', '.git/config', 1, 400],
    ['outside', '../a.md', 1, 400],
    ['in a strange place', 'a\\b.md', 1, 400],
  ])('of a file that is %s', (_, path, size, status) => {
    // Two files of 30 leave 40 of the 100 bytes: 41 is refused for lack of room, 40 just fits, and
    // 51 already fails the limit of 50 for one file.
    upload('b.md', 'x'.repeat(30))
    upload('c.md', 'x'.repeat(30))
    expect(begin(path, 'x'.repeat(size)).status).toBe(status)
  })

  it('finds room where it replaces a text, not where both are kept', () => {
    const first = upload('a.md', 'x'.repeat(50))
    upload('b.md', 'x'.repeat(20))
    // 70 bytes are in use. Replacing the 50 gives 70 - 50 + 40 = 60, which fits; without a base
    // the text becomes a copy beside the old one, and 70 + 40 = 110 does not.
    expect(begin('a.md', 'y'.repeat(40), { baseVersionId: first }).status).toBe(200)
    expect(begin('a.md', 'y'.repeat(40)).status).toBe(413)
  })

  it('is not taken over when anything has changed since it began', () => {
    const begun = begin('a.md', 'one')
    expect(ask('commit', { path: 'a.md', versionId: 'unknown' }).code).toBe('UPLOAD_TICKET_INVALID')
    expect(ask('commit', { path: 'a.md', versionId: begun.versionId }).code).toBe('BLOB_MISSING')
    // Same length as 'one' but other letters, so only the hash can tell that the content is
    // damaged.
    vault.receive(begun.versionId ?? '', new TextEncoder().encode('eno'))
    const damaged = { path: 'a.md', versionId: begun.versionId, hash: hashOf('one'), size: 3 }
    expect(ask('commit', damaged).code).toBe('BLOB_MISSING')
    // This moves the row of `a.md` on from the state that the first ticket noted, so that ticket
    // can no longer be committed even with the right content.
    upload('a.md', 'faster')
    expect(finish(begun, 'a.md', 'one').code).toBe('COMMIT_CONFLICT')
    const late = begin('b.md', 'one')
    // Two hours, beyond the one hour that an upload may take.
    now += 2 * 60 * 60 * 1000
    expect(finish(late, 'b.md', 'one').code).toBe('UPLOAD_TICKET_EXPIRED')
  })
})

it('deletes only the version that the client knows, and never complains of a missing one', () => {
  const first = upload('a.md', 'one')
  const second = upload('a.md', 'two', first)
  const remove = (baseVersionId: string) => ask('delete', { path: 'a.md', baseVersionId })
  expect(remove(first)).toMatchObject({ status: 409, currentVersionId: second })
  // Two uploads and one deletion make 3 changes. Deleting again succeeds without adding a fourth.
  expect(remove(second)).toMatchObject({ status: 200, syncSeq: 3 })
  expect(remove(second)).toMatchObject({ status: 200, syncSeq: 3 })
  expect(ask('begin_download', { versionId: first })).toMatchObject({ status: 200, size: 3 })
  expect(ask('begin_download', { versionId: 'gone' })).toMatchObject({ status: 404 })
})

it('keeps the text of each note, and those before it only while somebody may need them', () => {
  const kept = upload('kept.md', 'kept')
  const [first, gone] = [upload('a.md', 'one'), upload('gone.md', 'gone')]
  const { versionId: unfinished = '' } = begin('b.md', 'half')
  const second = upload('a.md', 'two', first)
  ask('delete', { path: 'gone.md', baseVersionId: gone })
  // A version counts as readable only if the rules offer it for download and the vault still holds
  // its bytes.
  const readable = () =>
    [kept, second, first, gone].filter(
      (versionId) => ask('begin_download', { versionId }).status === 200 && vault.read(versionId),
    )
  expect(readable()).toEqual([kept, second, first, gone])
  now += 2 * 60 * 60 * 1000
  begin('c.md', 'later')
  // Only the current texts are left: 'one' was replaced by 'two', and `gone.md` was deleted.
  expect(readable()).toEqual([kept, second])
  expect(vault.receive(unfinished, new TextEncoder().encode('half'))).toBeUndefined()
})

it('lists each path once, with its latest change, deletions included', () => {
  // `constructor` is also a name that every plain object inherits, so a path lookup in such an
  // object would find something that was never uploaded.
  const first = upload('constructor', 'one')
  upload('b.md', 'two')
  ask('delete', { path: 'constructor', baseVersionId: first })
  // Change 1 put `constructor` there, change 2 `b.md`, and change 3 deleted the first again.
  // Asking for what came after 1 therefore gives `b.md` and then the deletion.
  const { changes, syncSeq, storage } = ask('sync_state', { since: 1, limit: 1000 })
  expect(changes.map(({ path, deleted }) => [path, deleted])).toEqual([
    ['b.md', false],
    ['constructor', true],
  ])
  // The deleted file counts neither as a file nor in bytes; the 3 bytes are the text 'two'.
  expect([syncSeq, storage?.fileCount, storage?.usedBytes]).toEqual([3, 1, 3])
  expect(ask('sync_state', { since: 0, limit: 1 }).changes).toHaveLength(1)
})
