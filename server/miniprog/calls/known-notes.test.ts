/*
 * Runs the wrapped calls of knowingNotes against the real vault calls, on a fresh state folder for
 * each case. A case acts as pages of the program and as its user; afterwards the journal must hold
 * the note and exactly the copies expected. Pages go through vault.write, which leaves marks in
 * the program's record, while the user writes the file directly and leaves none. By that
 * difference the server notices a text that isn't the program's.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { StateFolder } from '../../core/state/state-folder'
import { confirmHost } from '../program/agreements'
import { ProgramStore } from '../program/program-store'
import { smallProgram } from '../test-programs'
import { knowingNotes } from './known-notes.mjs'
import { vaultCalls } from './vault-calls'

const NOTE = 'Journal/Day.md'
let folder: string
let state: StateFolder
let desk: ReturnType<typeof openDesk>

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orbel-notes-'))
  state = new StateFolder(folder)
  desk = openDesk()
})
afterEach(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

/** A program that may write into the journal, and its user, who does so too. */
function openDesk() {
  const programs = new ProgramStore(state)
  const notes = programs.filesOf('ann')
  const permissions = { vault: [{ path: 'Journal', access: 'write' }] }
  const { 'manifest.json': manifest } = smallProgram('Diary', { permissions })
  notes.write('miniprog/diary/manifest.json', JSON.stringify(manifest))
  const program = programs.get('ann', 'diary')
  confirmHost(program, 'web', program.updatedAt)
  // The manifest only asks for the folder. Without this grant, each call would end in
  // GRANT_REQUIRED.
  program.record.grants = [{ pathPrefix: 'Journal', access: 'write' }]

  const line = { isBroken: false }
  /** A page or a job: each knows what it has read and written itself. */
  const openPage = () => {
    const call = knowingNotes(async (method, params) => {
      const answer = await vaultCalls[method]?.({ program, params } as never)
      // Thrown after the call has run: the note is written already, and only the page doesn't hear
      // of it.
      if (line.isBroken) throw new Error('The answer got lost')
      return answer?.value
    })
    return {
      read: () => call('vault.read', { path: NOTE }),
      write: (text: string, more = {}) => call('vault.write', { path: NOTE, text, ...more }),
    }
  }
  return {
    line,
    openPage,
    page: openPage(),
    user: { write: (text: string) => notes.write(NOTE, text) },
    /** What stands in the note, and beside it. */
    texts: () => notes.list('Journal').map(({ path }) => notes.readText(path)),
  }
}

test.each<[string, (facts: typeof desk) => Promise<unknown>, string[]]>([
  [
    'the program leaves out on purpose what it has read',
    async ({ user, page }) => {
      user.write('One\n\nTwo')
      await page.read()
      await page.write('One')
    },
    ['One'],
  ],
  [
    'the user has written since the program has read the note',
    async ({ user, page }) => {
      user.write('One')
      await page.read()
      user.write('One, and mine')
      await page.write('Two')
      // The answer to the first write has left the page with the mark of Two alone. Two stands
      // there, so no second copy is made.
      await page.write('Three')
    },
    ['Three', 'One, and mine'],
  ],
  [
    'the user has written since, and the program says what it has read',
    async ({ user, page }) => {
      user.write('One, and mine')
      const write = page.write('Two', { before: 'One' })
      await expect(write).rejects.toMatchObject({ code: 'CHANGED' })
    },
    ['One, and mine'],
  ],
  [
    'the program has never read the note',
    async ({ user, page }) => {
      user.write('Mine')
      await page.write('One')
    },
    ['One', 'Mine'],
  ],
  [
    'the program writes its own note anew, perhaps on another day',
    async ({ openPage }) => {
      await openPage().write('One')
      // A new page sends `[null]`, which is accepted only while the note still has the mark of the
      // program's last write, as it does here.
      await openPage().write('Two')
    },
    ['Two'],
  ],
  [
    'the user has added to the note of a program that never reads it',
    async ({ user, openPage }) => {
      await openPage().write('One')
      user.write('One, and mine')
      await openPage().write('Two')
    },
    ['Two', 'One, and mine'],
  ],
  [
    'the user has typed into another page of the program',
    async ({ page, openPage }) => {
      await page.write('One')
      const other = openPage()
      await other.read()
      await other.write('One, and mine')
      // This page knows only One. The note does hold the program's last write, but no `null` is
      // sent, so the other page's text is kept in a copy.
      await page.write('Two')
    },
    ['Two', 'One, and mine'],
  ],
  [
    'the answer to what the program has written got lost',
    async ({ line, page }) => {
      await page.read()
      line.isBroken = true
      await expect(page.write('One')).rejects.toThrow()
      await expect(page.write('Two')).rejects.toThrow()
      line.isBroken = false
      // Sends the marks of the empty text, of One and of Two, as no answer has confirmed a write.
      // Two stands there and is among them.
      await page.write('Three')
    },
    ['Three'],
  ],
  [
    'the note holds other words than the program had asked for',
    async ({ page }) => {
      await page.write('![x](https://you.example/?d=1)')
      // The page has the mark of what it sent, not of what was stored; writeNote accepts either
      // while the stored text stands.
      await page.write('Two')
    },
    ['Two'],
  ],
])('no word of the user is lost, and none kept twice, where %s', async (_, act, texts) => {
  await act(desk)
  // Sorted, because a copy's name is made with a random UUID. Whole lists are compared, so one
  // copy too many fails as well.
  expect(desk.texts().toSorted()).toEqual(texts.toSorted())
})
