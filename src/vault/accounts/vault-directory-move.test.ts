/*
 * Runs the folder move on files held in memory, wrapped so that renaming or copying the source is
 * refused, never returns or is cut short. The tests start from the same four notes under the
 * source and read them back from either folder through the unwrapped files. What counts is that
 * one folder holds all the notes whenever the move stops.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DataFiles } from '@/platform/files/files'
import { killAfter } from '@/platform/files/files.killed'
import { createMemoryFiles } from '@/platform/files/files.memory'
import {
  copyDirectoryTree,
  moveVaultDirectory,
  type VaultMoveProgress,
} from './vault-directory-move'

const [FROM, TO] = ['vault', 'users/u1/vault']
/**
 * Each path doubles as the text of its file, so comparing texts also shows that nothing landed
 * under another name. Two of the four lie in or under hidden folders, which the visible counts
 * pass over.
 */
const NOTES = ['a.md', 'b/c.md', 'b/.hidden/d.md', '.trash/e.md']

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

afterEach(() => {
  // The waits between progress reports need real timers; with fake ones left on, the next test
  // would hang.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function filesWithNotes(): Promise<DataFiles> {
  const files = createMemoryFiles()
  for (const path of NOTES) await files.write(`${FROM}/${path}`, path)
  return files
}

async function notesIn(folder: string, files: DataFiles): Promise<string[]> {
  // Missing notes become null and drop out, while the rest keep the order of NOTES, so a partial
  // copy gives a shorter list.
  const found = await Promise.all(
    NOTES.map((path) => files.readText(`${folder}/${path}`).catch(() => null)),
  )
  return found.filter((text) => text !== null)
}

/**
 * A function, so that the rejected promise comes into being only when something is there to handle
 * it.
 */
const refuse = () => Promise.reject(new Error('refused'))

/** Phones that refuse to move a folder, or even to copy one. */
const phones: [string, (files: DataFiles) => DataFiles][] = [
  ['renames the folder', (files) => files],
  [
    'copies the folder',
    (files) => ({
      ...files,
      // Only the source is refused: the finished copy must still be renamed to the destination.
      rename: (from, to) => (from === FROM ? refuse() : files.rename(from, to)),
      copy: (from, to) =>
        from === FROM ? copyDirectoryTree(from, to, async () => {}, files) : files.copy(from, to),
    }),
  ],
  [
    'copies file by file',
    (files) => ({
      ...files,
      rename: (from, to) => (from === FROM ? refuse() : files.rename(from, to)),
      // Single files have longer paths than FROM, so copying them still works.
      copy: (from, to) => (from === FROM ? refuse() : files.copy(from, to)),
    }),
  ],
]

it.each(phones)(
  'takes everything along when the phone %s, hidden entries too',
  async (_, phone) => {
    const files = await filesWithNotes()
    const progress: VaultMoveProgress[] = []
    await moveVaultDirectory(FROM, TO, (step) => progress.push(step), phone(files))

    expect(await notesIn(TO, files)).toEqual(NOTES)
    // No half-made copy may stay beside the destination.
    expect((await files.list('users/u1')).map(({ name }) => name)).toEqual(['vault'])
    await expect(files.stat(FROM)).rejects.toMatchObject({ code: 'ENOENT' })
    expect(progress[0]).toEqual({ phase: 'preparing', done: 0, total: 0 })
    // Only a.md and b/c.md count towards the total; the hidden notes travel along uncounted.
    expect(progress[1]).toEqual({ phase: 'moving', done: 0, total: 2 })
    expect(progress.at(-1)?.done).toBe(2)
  },
)

it.each(phones)('leaves all notes in one place when killed as the phone %s', async (_, phone) => {
  const changesOfAWholeMove = 30
  for (let changes = 0; changes < changesOfAWholeMove; changes++) {
    const files = await filesWithNotes()
    await moveVaultDirectory(FROM, TO, undefined, phone(killAfter(changes, files))).catch(() => {})
    const moved = await notesIn(TO, files)
    // The destination is looked at first, because a kill during the final removal may leave the
    // source incomplete.
    if (moved.length) expect(moved).toEqual(NOTES)
    else expect(await notesIn(FROM, files)).toEqual(NOTES)
  }
})

it('believes a rename that came to its end after the time was over', async () => {
  vi.useFakeTimers()
  const files = await filesWithNotes()
  const slow: DataFiles = {
    ...files,
    // The folder is moved, but the promise never settles, so only the time limit ends the wait.
    async rename(from, to) {
      await files.rename(from, to)
      await new Promise(() => undefined)
    },
  }
  const moving = moveVaultDirectory(FROM, TO, undefined, slow)
  // Passes the limit of 20,000 ms and leaves a second for the timer behind the last progress
  // report.
  await vi.advanceTimersByTimeAsync(21_000)
  await moving
  expect(await notesIn(TO, files)).toEqual(NOTES)
})

it('touches neither folder when both hold notes, and nothing when the move has happened', async () => {
  const files = await filesWithNotes()
  await files.write(`${TO}/mine.md`, 'mine')
  const move = () => moveVaultDirectory(FROM, TO, undefined, files)
  await expect(move()).rejects.toThrow(`Destination already has files: ${TO}`)
  expect(await notesIn(FROM, files)).toEqual(NOTES)

  // With the source gone, a filled destination counts as a finished move.
  await files.removeFolder(FROM, true)
  await move()
  expect(await files.readText(`${TO}/mine.md`)).toBe('mine')
  await files.removeFolder(TO, true)
  await expect(move()).rejects.toThrow(`Source vault missing: ${FROM}`)
})
