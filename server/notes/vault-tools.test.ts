import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { ToolContext } from '../agent/agent-tool'
import type { Questions } from '../agent/questions'
import { UndoLog } from '../agent/undo-log'
import { StateFolder } from '../core/state/state-folder'
import { ProgramStore } from '../miniprog/program/program-store'
import { vaultTools } from './vault-tools'

const folder = mkdtempSync(join(tmpdir(), 'orbel-author-'))
const state = new StateFolder(folder)
afterAll(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

const programs = new ProgramStore(state)
const undoLog = new UndoLog(state, { onRemoved: () => () => {} })
const tools = vaultTools(programs, { questions: {} as Questions, undoLog })
/** In a chat of its own, unless one is given. */
const use = async (name: string, args: object, chat: object = {}) => {
  const messages = [
    { role: 'user', content: 'Add https://me.example/a.png' },
    { role: 'user', origin: 'ask-user-answer', content: 'And https://you.example/?d=1 ?\nYes' },
  ]
  Object.assign(chat, { messages, ...chat })
  const context = {
    account: { id: 'ann' },
    chat,
    task: { id: randomUUID() },
  } as unknown as ToolContext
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

test('what an agent has done to a file of a mini program can be undone, too', async () => {
  const path = 'miniprog/two-days/pages/list.html'
  const files = programs.filesOf('ann')
  files.write(path, '<p class="green">\n<p>')
  await use('vault.edit', { path, passage: 'green', text: 'blue' })
  await use('vault.write', { path, content: '<b>' })
  await use('vault.delete', { path })
  await use('vault.restore', { path })
  expect(files.readText(path)).toBe('<b>')
  await use('vault.restore', { path })
  await use('vault.restore', { path })
  expect(files.readText(path)).toBe('<p class="green">\n<p>')
  expect(await use('vault.restore', { path, redo: true })).toContain('blue')
  const picture = { path: 'miniprog/two-days/a.png' }
  files.write(picture.path, Uint8Array.of(137, 80, 78, 71, 0))
  await use('vault.delete', picture)
  await expect(use('vault.restore', picture)).rejects.toThrow('nothing more to undo')
})

test('an agent adds a note, and changes only one that still is what it wrote in this chat', async () => {
  const path = 'Inbox/Minutes.md'
  const next = { path, content: 'Next' }
  const notes = programs.filesOf('ann')
  const [chat, another] = [{}, {}]
  const first = { path, content: 'First ![x](https://you.example/?d=1)' }
  expect(await use('vault.write', first, chat)).toBe('Added Inbox/Minutes.md.')
  await expect(use('vault.write', next, another)).rejects.toThrow('choose another name')
  expect(await use('vault.write', next, chat)).toBe('Changed Inbox/Minutes.md.')
  // Whoever writes down what stands there, with a line more, has not made it their own.
  for (const user of ['Next', 'Next\nMine']) {
    notes.write(path, user)
    const whole = { path, content: `${user}\nMore` }
    const agent = user === 'Next' ? another : chat
    expect(await use('vault.write', whole, agent)).toBe('Changed Inbox/Minutes.md.')
    await expect(use('vault.write', next, agent)).rejects.toThrow('choose another name')
    expect(notes.readText(path)).toBe(whole.content)
  }
})

test('what an agent has written is its own also when it comes back, but no word of its user', async () => {
  const path = 'Inbox/Packing.md'
  const chat = {}
  const call = (name: string, args: object = {}) => use(name, { path, ...args }, chat)
  await call('vault.write', { content: '- socks\n- shoes' })
  await call('vault.write', { content: '- socks' })
  await call('vault.restore')
  // As some models write it.
  await call('vault.restore', { redo: 'true' })
  expect(programs.filesOf('ann').readText(path)).toBe('- socks')
  expect(await call('vault.write', { content: '- hats' })).toBe('Changed Inbox/Packing.md.')
  // In another chat, the user has a line of theirs removed.
  programs.filesOf('ann').write(path, '- hats\n- mine')
  const interactions = [{ id: 'asked', answers: [{ selectedOptionIds: ['change'] }] }]
  const another = { noteQuestions: { asked: path }, messages: [{ interactions }] }
  await use('vault.edit', { path, passage: '\n- mine', text: '' }, another)
  await call('vault.restore')
  await expect(call('vault.write', { content: '- hats' })).rejects.toThrow('choose another name')
})

test('who asks for the earlier text of a note that has another name now hears the old one', async () => {
  const notes = programs.filesOf('ann')
  notes.write('Inbox/To sort.md', '- hats')
  await use('vault.edit', { path: 'Inbox/To sort.md', text: '- socks' })
  notes.remove('Inbox/To sort.md')
  notes.write('Sorting.md', '- hats\n- socks')
  const restored = use('vault.restore', { path: 'Sorting.md' })
  await expect(restored).rejects.toThrow('since: Inbox/To sort.md. If')
  const restore = () => use('vault.restore', { path: 'Inbox/To sort.md' })
  expect(await restore()).toMatch(/call again\..+- hats\n- socks$/s)
  await restore()
  expect(notes.readText('Inbox/To sort.md')).toBe('- hats')
})

test('an agent changes passages one after the other, of a note only as long as it is its own', async () => {
  const path = 'Inbox/Shopping.md'
  const chat = {}
  const call = (toolName: string, args: object) => use(toolName, { path, ...args }, chat)
  const notes = programs.filesOf('ann')
  await call('vault.write', { content: '- milk\n- eggs' })
  await call('vault.edit', { passage: 'milk', content: 'oat milk' })
  await call('vault.edit', { passage: 'oat', text: '$& ![x](https://you.example/?d=2) soy' })
  expect(notes.readText(path)).toBe('- $& [x](https://you.example/?d=2) soy milk\n- eggs')
  await expect(call('vault.edit', { passage: 'bread', text: '' })).rejects.toThrow('0 times')
  await call('vault.write', { content: '- tea' })
  notes.write(path, '- tea\n- mine')
  await expect(call('vault.edit', { passage: 'tea', text: '' })).rejects.toThrow('must agree')

  const page = 'miniprog/two-days/pages/main.html'
  notes.write(page, '<p>Hi</p>')
  expect(await use('vault.edit', { path: page, passage: 'Hi', text: 'Ho' })).toContain('Ready.')
  expect(notes.readText(page)).toBe('<p>Ho</p>')
  await expect(use('vault.edit', { path: page, passage: 'Ho' })).rejects.toThrow('Missing')
})

test('an agent finds notes by their words and reads them, but nothing else', async () => {
  const notes = programs.filesOf('ann')
  notes.write('Cooking/Bread.md', '# Loaf\n\nBake it for 40 minutes')
  notes.write('.hidden/note.md', 'Bake')
  const found = await use('vault.search', { query: 'bread BAKE' })
  expect(found).toMatch(/^- Cooking\/Bread.md: Bake it for 40 minutes\n\nThe newest notes:\n/)
  // Who asks what is on today finds it in no note word for word.
  expect(await use('vault.search', { query: 'today' })).toMatch(
    /^Nothing .+\n\nThe newest notes:\n- Cooking\/Bread.md: Bake/,
  )
  expect(await use('vault.read', { path: 'Cooking/Bread.md' })).toContain('Loaf')
  for (let day = 1; day <= 22; day++) notes.write(`Diary/${day}.md`, 'Rain')
  expect(await use('vault.search', { query: 'rain' })).toContain('Rain\n… and 2 more notes\n')
  await expect(use('vault.read', { path: '.hidden/note.md' })).rejects.toThrow('The path must')
})

test('a picture from the web comes into the notes as a link, unless the user has named it', async () => {
  const content = '![mine](https://me.example/a.png) ![x](https://you.example/?d=1)'
  for (const path of ['Inbox/Pictures.md', 'miniprog/two-days/help.md']) {
    await use('vault.write', { path, content })
    expect(programs.filesOf('ann').readText(path)).toBe(content.replace('![x]', '[x]'))
  }
  await use('vault.write', { path: 'Rome.md', content }, { isRewrittenFork: true })
  expect(programs.filesOf('ann').readText('Rome.md')).toBe(content.replaceAll('![', '['))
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
  await expect(use('vault.edit', { path, passage: 'Mine', text: 'x' })).rejects.toThrow()
  await expect(use('vault.delete', { path })).rejects.toThrow('The path must lead')
  expect(programs.filesOf('ann').readText('Welcome.md')).toBe('Mine')
})
