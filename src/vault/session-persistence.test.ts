/*
 * Runs SessionPersistence against in-memory files and a stubbed local storage, and checks what
 * ends up in the profile's file, in storage and in the loaded text. The loading tests seed the
 * file or the old storage keys first, because setProfile reads and merges them once, when it is
 * called. The writing tests go through persist and depend on when a write begins: a call made
 * before that joins the waiting write, a later one queues another. Files, storage and the instance
 * are made anew before each test, so none of them sees another's chats.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { SessionPersistence } from './session-persistence'

/**
 * Has to equal the path that SessionPersistence derives for profile u1, since the tests seed and
 * read this file directly.
 */
const FILE = 'users/u1/sessions.json'

let files: DataFiles
let storage: Map<string, string>
let sessions: SessionPersistence

beforeEach(() => {
  // Hydrating logs with debug, and refused empty lists or failed loads with warn, so both are
  // silenced.
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  vi.spyOn(console, 'debug').mockImplementation(() => undefined)
  files = createMemoryFiles()
  storage = stubLocalStorage()
  sessions = new SessionPersistence(files)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The merge compares the number of messages first and updatedAt only on a tie, so these two are
 * the parameters.
 */
const chat = (id: string, messages = 1, updatedAt = '2026-01-01T00:00:00Z') => ({
  id,
  messages: Array(messages).fill('text'),
  updatedAt,
})
const list = (...chats: unknown[]) => JSON.stringify(chats)

/**
 * Derives isEmpty from the exact text '[]', as the class trusts that flag and does not parse the
 * list it is given.
 */
const persist = (text: string, options?: { mayBeEmpty: boolean }) =>
  sessions.persistSessionsJson(() => ({ isEmpty: text === '[]', text: [text] }), options)

describe('loading', () => {
  it('takes over what earlier builds left, and removes it once it is in the file', async () => {
    await files.write(FILE, list(chat('a', 2), chat('b', 1, '2026-02-01T00:00:00Z')))
    // Chat a wins with 3 messages against 2 although its date is older; b ties at 1 message, so
    // March beats February. The entry without an id is skipped.
    storage.set(
      'orbel_sessions__u1',
      list(chat('a', 3, '2020-01-01T00:00:00Z'), { title: 'no id' }),
    )
    storage.set('orbel_sessions', list(chat('b', 1, '2026-03-01T00:00:00Z'), chat('c')))
    // Only the key of the current profile and the one without an account are merged, so u2's chats
    // must stay where they are.
    storage.set('orbel_sessions__u2', list(chat('other account')))
    await sessions.setProfile('u1')

    const loaded = JSON.parse((await sessions.loadSessionsJson()) ?? '')
    expect(loaded).toEqual([
      chat('a', 3, '2020-01-01T00:00:00Z'),
      chat('b', 1, '2026-03-01T00:00:00Z'),
      chat('c'),
    ])
    expect(JSON.parse(await files.readText(FILE))).toEqual(loaded)
    expect([...storage.keys()]).toEqual(['orbel_sessions__u2'])
  })

  it('keeps what earlier builds left while it cannot be written', async () => {
    storage.set('orbel_sessions', list(chat('a')))
    const { write } = files
    // The old keys are removed after the file is written, so this rejection leaves them in place.
    // setProfile still resolves, because hydrating catches the error.
    files.write = () => Promise.reject(new Error('disk full'))
    await sessions.setProfile('u1')
    expect(storage.has('orbel_sessions')).toBe(true)
    files.write = write
    await sessions.setProfile('u1')
    expect(await sessions.loadSessionsJson()).toBe(list(chat('a')))
  })

  // An old key goes once the merge found chats or when its text is exactly '[]'. So 'not json'
  // stays while nothing was found, but 'x' is removed because the file supplied chat a.
  it.each([
    ['nothing', undefined, 'not json', 1, null],
    ['an empty list', '[]', '[]', 0, '[]'],
    ['a list stored as a text', JSON.stringify(list(chat('a'))), 'x', 0, list(chat('a'))],
  ])('reads %s', async (_, stored, legacy, legacyKeysLeft, loaded) => {
    if (stored) await files.write(FILE, stored)
    storage.set('orbel_sessions', legacy)
    await sessions.setProfile('u1')
    expect(await sessions.loadSessionsJson()).toBe(loaded)
    expect(storage.size).toBe(legacyKeysLeft)
  })

  it('sets a file that it cannot read aside before the first write', async () => {
    await files.write(`${FILE}.bad`, 'of another day')
    await files.write(FILE, '[{"id":"a","mess')
    await sessions.setProfile('u1')
    // Text that does not parse is still handed out as it was stored.
    expect(await sessions.loadSessionsJson()).toBe('[{"id":"a","mess')
    // The first rename fails, so nothing is written and the file stays marked as unreadable; the
    // next write tries the rename again.
    vi.spyOn(files, 'rename').mockRejectedValueOnce(new Error('busy'))
    await expect(persist(list(chat('too early')))).rejects.toThrow('busy')
    await persist(list(chat('new')))
    // A second successful write must not rename again, or the list just saved would be moved aside
    // too.
    await persist(list(chat('newer')))
    expect(await files.readText(`${FILE}.bad`)).toBe('of another day')
    expect(await files.readText(`${FILE}.bad-2`)).toBe('[{"id":"a","mess')
    expect(await sessions.loadSessionsJson()).toBe(list(chat('newer')))
  })
})

describe('writing', () => {
  it('asks for a lasting place with the first chat', async () => {
    files.keep = vi.fn()
    await sessions.setProfile('u1')
    await persist('[]')
    expect(files.keep).not.toHaveBeenCalled()
    await persist(list(chat('a')))
    expect(files.keep).toHaveBeenCalled()
  })

  it('empties the list only when told that the user deleted the last chat', async () => {
    await sessions.setProfile('u1')
    await persist('[]')
    expect(await files.readText(FILE)).toBe('[]')

    // Now the instance knows that it holds chats, so the plain '[]' below is refused: the promise
    // resolves with null and the file keeps chat a.
    await persist(list(chat('a')))
    await persist('[]')
    expect(await files.readText(FILE)).toBe(list(chat('a')))
    await persist('[]', { mayBeEmpty: true })
    expect(await files.readText(FILE)).toBe('[]')
  })

  it('goes on after a failure, and writes only the newest list for all who wait', async () => {
    await sessions.setProfile('u1')
    const write = vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('disk full'))
    await expect(persist(list(chat('a')))).rejects.toThrow('disk full')

    // All three calls run before the queued write can start, so c and d only replace the list that
    // b left waiting. With the failed attempt that makes two writes.
    await Promise.all(['b', 'c', 'd'].map((id) => persist(list(chat(id)))))
    expect(write).toHaveBeenCalledTimes(2)
    expect(await files.readText(FILE)).toBe(list(chat('d')))
  })

  it('drops what waits for its turn when the profile changes', async () => {
    await files.write('users/u2/sessions.json', list(chat('of u2')))
    await sessions.setProfile('u1')
    const { write } = files
    let finish = () => {}
    // Holds the first write open until finish is called, so that the profile changes in the middle
    // of it.
    const slowWrite = vi.spyOn(files, 'write').mockImplementationOnce(async (path, text) => {
      await new Promise<void>((resolve) => {
        finish = resolve
      })
      await write(path, text)
    })
    const writing = persist(list(chat('first')))
    // Once the write has begun it no longer counts as waiting, so the second list gets a write of
    // its own instead of replacing the first.
    await expect.poll(() => slowWrite).toHaveBeenCalled()
    const waiting = persist(list(chat('second')))
    // Not awaited yet: loading u2 waits for the writes already queued, and these cannot end before
    // finish is called.
    const switched = sessions.setProfile('u2')
    finish()
    await Promise.all([writing, waiting, switched])

    expect(await files.readText(FILE)).toBe(list(chat('first')))
    expect(await files.readText('users/u2/sessions.json')).toBe(list(chat('of u2')))
    expect(await sessions.loadSessionsJson()).toBe(list(chat('of u2')))
  })
})
