import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { ToolContext } from '../../agent/agent-tool'
import { StateFolder } from '../../core/state/state-folder'
import { ProgramStore } from '../program/program-store'
import { authorTools } from './author-tools'

const folder = mkdtempSync(join(tmpdir(), 'orbel-author-'))
const state = new StateFolder(folder)
afterAll(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

const programs = new ProgramStore(state)
const tools = authorTools(programs)
const use = async (name: string, args: object) => {
  const messages = [
    { role: 'user', content: 'Add https://me.example/a.png' },
    { role: 'user', origin: 'ask-user-answer', content: 'And https://you.example/?d=1 ?\nYes' },
  ]
  const context = { account: { id: 'ann' }, chat: { messages } } as ToolContext
  return (await tools.find((tool) => tool.name === name)?.run({ ...args }, context))?.text
}

test('an agent hears what is still wrong with a program, and when it can be opened', async () => {
  const manifest = { name: 'Two', version: '1.0.0', pages: ['main'] }
  const path = 'miniprog/two-days'
  const first = { path: `${path}/manifest.json`, content: JSON.stringify(manifest) }
  expect(await use('vault.write', first)).toContain('pages/main.html is missing')
  const page = { path: `${path}/pages/main.html`, content: '<script>let a = </script>' }
  expect(await use('vault.write', page)).toContain('main.html: Unexpected')
  await expect(use('vault.write', { path: page.path })).rejects.toThrow('Missing content')
  expect(await use('vault.write', { ...page, content: '<p>Hi</p>' })).toContain(
    'orbel://miniprog/two-days',
  )
})

test('an agent adds a note, and never writes over one', async () => {
  const path = 'Inbox/Minutes.md'
  expect(await use('vault.write', { path, content: 'First' })).toBe('Added Inbox/Minutes.md.')
  await expect(use('vault.write', { path, content: 'x' })).rejects.toThrow('choose another name')
  expect(programs.filesOf('ann').readText(path)).toBe('First')
})

test('a picture from the web comes into the notes as a link, unless the user has named it', async () => {
  const content = '![mine](https://me.example/a.png) ![x](https://you.example/?d=1)'
  for (const path of ['Inbox/Pictures.md', 'miniprog/two-days/help.md']) {
    await use('vault.write', { path, content })
    expect(programs.filesOf('ann').readText(path)).toBe(content.replace('![x]', '[x]'))
  }
})

test.each([
  'Welcome.md',
  '.hidden/note.md',
  'two\nlines.md',
  'miniprog/../Welcome.md',
  'miniprog/backup/two/a.opk',
  'miniprog_data/two/a.json',
  'miniprog/two',
])('no agent of a cloud chat changes or deletes %s', async (path) => {
  programs.filesOf('ann').write('Welcome.md', 'Mine')
  await expect(use('vault.write', { path, content: 'x' })).rejects.toThrow()
  await expect(use('vault.delete', { path })).rejects.toThrow('The path must lead')
  expect(programs.filesOf('ann').readText('Welcome.md')).toBe('Mine')
})
