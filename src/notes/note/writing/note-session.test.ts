import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestVault, readTestVault } from '@/client/notes/test-vault'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { AUTOSAVE_DELAY_MS } from './note-draft'
import { NoteSession } from './note-session'

let local: Map<string, string>
beforeEach(() => {
  vi.useFakeTimers()
  local = stubLocalStorage()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const nextPause = () => vi.advanceTimersByTimeAsync(AUTOSAVE_DELAY_MS)

async function openNote(texts: Record<string, string>, path = Object.keys(texts)[0] ?? '') {
  const client = await openTestVault(texts)
  const onSaveFailed = vi.fn()
  const session = new NoteSession(client, onSaveFailed)
  client.vault.sync.onFilesChanged((change) => session.noticeChange(change))
  await session.open(path)
  const writeAtOnce = client.vaultWrite
  const write = vi.spyOn(client, 'vaultWrite')
  const { vaultFS } = client.vault.sync
  const files = () => readTestVault(client)
  return { client, session, write, writeAtOnce, onSaveFailed, vaultFS, files }
}

test('writes once after the last key, and again what was typed during a slow write', async () => {
  const { session, write, writeAtOnce, files } = await openNote({ 'a.md': '' })
  for (let key = 1; key <= 10; key++) {
    session.typed('x'.repeat(key))
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(write).not.toHaveBeenCalled()
  expect(session.get()?.isSaved).toBe(false)

  let finish = () => {}
  write.mockImplementationOnce(async (path, text) => {
    await new Promise<void>((resolve) => {
      finish = resolve
    })
    return writeAtOnce(path, text)
  })
  await nextPause()
  session.typed('newest')
  finish()
  await vi.advanceTimersByTimeAsync(0)
  expect(session.get()?.isSaved).toBe(false)
  await nextPause()
  expect(session.get()?.isSaved).toBe(true)
  expect(await files()).toEqual({ 'a.md': 'newest' })
  expect(write).toHaveBeenCalledTimes(2)
})

test('a note that is only read again shows what came, unless the user has typed since', async () => {
  const { session, vaultFS } = await openNote({ 'a.md': 'old' })
  await vaultFS.writeFileText('a.md', 'from afar')
  await expect.poll(() => session.get()?.text).toBe('from afar')
  expect(session.get()).toMatchObject({ text: 'from afar', isSaved: true })

  const write = vaultFS.writeFileText('a.md', 'later')
  session.typed('from afar, mine')
  await write
  await session.saveNow()
  expect(session.get()?.text).toContain('mine')
})

test.each([
  [
    'in other places',
    'one\ntwo\nthree',
    '0\none!\ntwo\nthree',
    { 'a.md': '0\none!\ntwo\nthree, four' },
  ],
  [
    'in the same place',
    'one\ntwo\nthree',
    'one\ntwo\nthree, 3',
    { 'a.md': 'one\ntwo\nthree, four' },
  ],
])('keeps what somebody else wrote %s', async (_where, old, theirs, kept) => {
  const { client, session, vaultFS, files } = await openNote({ 'a.md': old })
  session.typed('one\ntwo\nthree, four')
  await vaultFS.writeFileText('a.md', theirs)
  await session.saveNow()
  const { 'a.md': note, ...others } = await files()
  expect({ 'a.md': note }).toEqual(kept)
  const [copy] = Object.entries(others)
  if (copy) expect(copy).toEqual([expect.stringMatching(/^a\.sync-conflict-\d+\.md$/), theirs])
  const told = client.vault.sync.getStatus().conflicts.map(({ conflictPath }) => conflictPath)
  expect(told).toEqual(Object.keys(others))
  expect(`${note}${copy?.[1]}`).toContain(theirs.includes('!') ? 'one!' : 'three, 3')
  expect(session.get()?.text).toBe(note)
})

test('tells where the words are when the sync has put them aside for those of another device', async () => {
  const { client, vaultFS } = await openNote({ 'a.md': 'mine' })
  const told = vi.fn()
  const session = new NoteSession(client, vi.fn(), (...paths) =>
    told(session.get()?.text, ...paths),
  )
  client.vault.sync.onFilesChanged((change) => session.noticeChange(change))
  await session.open('a.md')
  await vaultFS.rename('a.md', 'a.sync-conflict-1.md')
  expect(told).not.toHaveBeenCalled()
  await vaultFS.writeFileText('a.md', 'theirs')
  await expect.poll(() => told.mock.calls).toEqual([['theirs', 'a.md', 'a.sync-conflict-1.md']])
})

test('is in no conflict with keys that were pressed while it read the file', async () => {
  const { client, session, files } = await openNote({ 'a.md': 'one' })
  const readAtOnce = client.vaultRead
  vi.spyOn(client, 'vaultRead').mockImplementationOnce(async (path) => {
    session.typed('one, two')
    return readAtOnce(path)
  })
  session.typed('one,')
  await session.saveNow()
  session.typed('one, two, three')
  await session.saveNow()
  expect(await files()).toEqual({ 'a.md': 'one, two, three' })
})

test('keeps words that are typed while another note opens', async () => {
  const { client, session, files } = await openNote({ 'a.md': 'old', 'b.md': 'b' })
  const readAtOnce = client.vaultRead
  vi.spyOn(client, 'vaultRead').mockImplementationOnce(async (path) => {
    session.typed('last words')
    return readAtOnce(path)
  })
  await session.open('b.md')
  expect(session.get()?.path).toBe('b.md')
  await nextPause()
  expect(await files()).toEqual({ 'a.md': 'last words', 'b.md': 'b' })
})

test('keeps words that could not be written, and shows them when their note opens again', async () => {
  const { session, write, onSaveFailed, files } = await openNote({ 'a.md': 'old', 'b.md': 'b' })
  write.mockRejectedValueOnce(new Error('No space')).mockRejectedValueOnce(new Error('No space'))
  session.typed('new words')
  await session.open('b.md')
  expect(onSaveFailed).toHaveBeenCalledOnce()
  await session.open('a.md')
  expect(session.get()).toMatchObject({ path: 'a.md', text: 'new words', isSaved: false })
  await session.open('b.md')
  expect(await files()).toEqual({ 'a.md': 'new words', 'b.md': 'b' })
  expect(session.get()).toMatchObject({ path: 'b.md', isSaved: true })
})

test.each([
  ['is closed', (session: NoteSession) => session.putAway()],
  // No event tells of it, and the last key was a moment ago.
  ['is killed', () => vi.advanceTimersByTimeAsync(100)],
])('the last words outlive an app that %s, and come back once', async (_how, end) => {
  const { client, vaultFS, files } = await openNote({ 'a.md': 'one\n\ntwo' })
  const never = () => new Promise<never>(() => {})
  const writesNothing = { ...client, vaultWrite: never, vaultKeepConflictCopy: never }
  const ended = new NoteSession(writesNothing, vi.fn())
  await ended.open('a.md')
  for (const text of ['one\n\ntwo, ', 'one\n\ntwo, three']) {
    ended.typed(text)
    await vi.advanceTimersByTimeAsync(0)
  }
  await end(ended)
  const atEnd = [...local]
  await vaultFS.writeFileText('a.md', 'one, from afar\n\ntwo')

  const next = new NoteSession(client, vi.fn())
  await next.open('a.md')
  expect(next.get()?.text).toBe('one, from afar\n\ntwo, three')
  next.typed('all new')
  await next.saveNow()
  await nextPause()
  // A killed browser forgets the last minute of its local storage.
  for (const [key, value] of atEnd) localStorage.setItem(key, value)
  await new NoteSession(client, vi.fn()).open('a.md')
  await nextPause()
  expect(await files()).toEqual({ 'a.md': 'all new' })
})

test('keeps words out of the notes of whoever signs in next', async () => {
  const { client, session, vaultFS, files } = await openNote({ 'a.md': 'mine' })
  const root = vaultFS.getRootDir()
  session.typed('mine, and more')
  await vi.advanceTimersByTimeAsync(100)
  vaultFS.setRootDir('users/u2/vault')
  await vaultFS.writeFileText('a.md', 'theirs')
  await nextPause()
  expect(await files()).toEqual({ 'a.md': 'theirs' })
  const others = new NoteSession(client, vi.fn())
  await others.open('a.md')
  expect(others.get()?.text).toBe('theirs')

  vaultFS.setRootDir(root)
  const next = new NoteSession(client, vi.fn())
  await next.open('a.md')
  expect(next.get()?.text).toBe('mine, and more')
})

test('writes to where its folder has gone, and nothing for a deleted note', async () => {
  const { client, session, vaultFS, files } = await openNote({ 'work/a.md': 'a', 'b.md': 'b' })
  session.typed('a, more')
  expect(vaultFS.unsavedTexts.has('work')).toBe(true)
  await client.vaultRename('work', 'done')
  session.typed('a, even more')
  expect(vaultFS.unsavedTexts.has('done')).toBe(true)
  await nextPause()
  expect(await files()).toEqual({ 'done/a.md': 'a, even more', 'b.md': 'b' })
  // From now on the sync may touch the note again.
  expect(vaultFS.unsavedTexts.has('')).toBe(false)

  session.typed('not wanted')
  await client.vaultDelete('done/a.md')
  session.forget('done/a.md')
  await nextPause()
  expect(session.get()).toBeNull()
  expect(await files()).toEqual({ 'b.md': 'b' })
})

test('keeps of a file all that the user does not edit', async () => {
  const file = '\ufeffone\r\n\r\ntwo\n\nthree\rfour'
  const { session, vaultFS, files } = await openNote({ 'a.csv': file })
  const shown = session.get()?.text ?? ''
  expect(shown).toBe('one\n\ntwo\n\nthree\nfour')
  const write = async (text: string) => {
    session.typed(text)
    await session.saveNow()
    return (await files())['a.csv']
  }
  expect(await write(`${shown}!`)).toBe(`${file}!`)
  expect(await write('one, new\n\nthree\nfour')).toBe('\ufeffone, new\r\n\nthree\rfour')
  // Undo brings back what the file has no more.
  expect(await write(shown)).toBe(file)

  session.typed(shown.replace('two', '2'))
  await vaultFS.writeFileText('a.csv', file.replace('four', 'four from afar'))
  await session.saveNow()
  const merged = file.replace('two', '2').replace('four', 'four from afar')
  expect((await files())['a.csv']).toBe(merged)

  session.typed(shown.replace('two', 'mine'))
  await vaultFS.writeFileText('a.csv', file.replace('two', 'theirs'))
  await session.saveNow()
  const { 'a.csv': mine, ...copy } = await files()
  expect(mine).toBe(file.replace('two', 'mine'))
  expect(Object.values(copy)).toEqual([file.replace('two', 'theirs')])
})

test('writes nothing into a file that is not in UTF-8', async () => {
  const { session, vaultFS } = await openNote({ 'a.md': '', 'b.md': '' })
  const latin = new Uint8Array([0x63, 0x61, 0x66, 0xe9])
  await vaultFS.writeFile('b.md', latin)
  await session.open('b.md')
  expect(session.get()?.isReadOnly).toBe(true)
  session.typed('garbled')
  await session.saveNow()
  expect(await vaultFS.readFile('b.md')).toEqual(latin)
})
