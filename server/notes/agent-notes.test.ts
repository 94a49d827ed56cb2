import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { ChatInteraction } from '@/foundation/records/chat-records'
import type { ToolContext } from '../agent/agent-tool'
import type { Questions } from '../agent/questions'
import { UndoLog } from '../agent/undo-log'
import type { Chat, StoredMessage } from '../chats/record'
import { StateFolder } from '../core/state/state-folder'
import { vaultFiles } from '../sync/vault-files'
import { changeNote, restoreNote } from './agent-notes'

const folder = mkdtempSync(join(tmpdir(), 'orbel-notes-'))
const state = new StateFolder(folder)
afterAll(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

const LIST = '# Shopping\n\n- eggs\n- tea\n- bread\n- tea\n'
const path = 'Home/Shopping.md'
const files = vaultFiles(state, 'ann')
const undoLog = new UndoLog(state, { onRemoved: () => () => {} })
beforeEach(() => files.write(path, LIST))

type Answer = Awaited<ReturnType<Questions['ask']>>

const chosen = (id: string) => ({ answers: [{ questionId: 'note', selectedOptionIds: [id] }] })

/** A chat whose user answers each question alike, and what they are asked. */
function chatWith(answer: Answer, fields: object = {}) {
  const asked: string[] = []
  const interactions: ChatInteraction[] = []
  const chat = {
    accountId: 'ann',
    messages: [{ interactions } as StoredMessage],
    ...fields,
  } as Chat
  const ask: Questions['ask'] = async ({ id: turnId }, [question], _, id) => {
    asked.push(question?.prompt ?? '')
    // What the user writes meanwhile stays.
    files.write(path, `${files.readText(path)}- jam\n`)
    interactions.push({ id, turnId, ...answer } as ChatInteraction)
    return answer
  }
  /** Without a new text, it restores the note. */
  const edit = (args: object, turn?: object, task?: object) => {
    const context = {
      chat,
      task,
      turn: turn && { userMessage: {}, ...turn },
    } as unknown as ToolContext
    const target = { path, files, questions: { ask } as Questions, undoLog, context }
    return 'text' in args
      ? changeNote('vault.edit', { ...args }, target)
      : restoreNote({ ...args }, target)
  }
  return { asked, edit }
}

const turn = { id: 'now' }
const rice = { passage: 'eggs', text: 'rice' }

test.each<[string, Answer, string]>([
  ['agrees', chosen('change'), ''],
  ['says no', chosen('keep'), 'has said no'],
  ['sends the question away', { cancelled: true }, 'has said no'],
  ['writes on', { deferred: true }, 'call again'],
])('an agent shows how it would change a note to the user, who %s', async (...scene) => {
  const [, answer, refusal] = scene
  const { asked, edit } = chatWith(answer)
  const change = edit({ passage: 'tea', text: 'coffee', all: true }, turn)
  const { error = '' } = await change.catch(({ message }) => ({ error: message }))
  expect(error).toContain(refusal)
  const list = refusal ? LIST : LIST.replaceAll('tea', 'coffee')
  expect(files.readText(path)).toBe(`${list}- jam\n`)
  const lines = ['－ tea', '＋ coffee', '－ tea', '＋ coffee']
  expect(asked).toEqual([['Change the note “Home/Shopping”?', ...lines].join('\n')])
})

test('a "yes" holds for the note in this chat, a "no" for this reply', async () => {
  const willing = chatWith(chosen('change'))
  await willing.edit(rice, turn)
  await willing.edit({ passage: 'bread', text: 'buns' })
  expect(files.readText(path)).toBe(
    `${LIST.replace('eggs', 'rice').replace('bread', 'buns')}- jam\n`,
  )
  const planned = willing.edit({ passage: 'buns', text: '' }, undefined, { reminder: 'Bake' })
  await expect(planned).rejects.toThrow('must agree')
  const unwilling = chatWith(chosen('keep'))
  for (const id of ['now', 'now', 'later']) {
    await expect(unwilling.edit({ passage: 'rice', text: '' }, { id })).rejects.toThrow(
      'has said no',
    )
  }
  expect([willing.asked.length, unwilling.asked.length]).toEqual([1, 2])
})

test('an agent adds a line to any note, and asks nobody', async () => {
  const { asked, edit } = chatWith(chosen('keep'))
  await edit({ text: '- milk' })
  expect(files.readText(path)).toBe(`${LIST}- milk`)
  const ofStranger = chatWith(chosen('change'), { messages: [{ origin: 'share' }] })
  await expect(ofStranger.edit({ text: '- rum' })).rejects.toThrow('only add notes')
  // As a computer with Windows writes it.
  files.write(path, '- tea\r\n- bread')
  await edit({ passage: '- bread', text: '- bread\n- jam' })
  await edit({ passage: '- tea', text: '- tea\n- milk' })
  expect(files.readText(path)).toBe('- tea\r\n- milk\r\n- bread\r\n- jam')
  expect(asked).toEqual([])
})

test('what agents have done to a note can be undone in any chat, and words of its user stay', async () => {
  const first = chatWith(chosen('change'))
  await first.edit(rice, turn)
  const now = files.readText(path)
  const { asked, edit } = chatWith(chosen('change'))
  await edit({})
  expect(files.readText(path)).toBe(`${LIST}- jam\n`)
  // It would take a word of theirs once more. In the other chat, they have agreed to that.
  await expect(edit({ redo: true })).rejects.toThrow('must agree')
  await first.edit({ redo: true })
  expect(files.readText(path)).toBe(now)
  expect(asked).toEqual([])

  files.write(path, `${now}- mine\n`)
  // Here, they write on before they agree.
  await expect(edit({ anyway: true }, turn)).rejects.toThrow('changed while the user was asked')
  expect(files.readText(path)).toBe(`${now}- mine\n- jam\n`)
  await edit({ anyway: true })
  expect(files.readText(path)).toBe(`${LIST}- jam\n`)
  await edit({ redo: true })
  // They agreed here, and not elsewhere.
  await expect(chatWith(chosen('change')).edit({})).rejects.toThrow('must agree')
  expect(files.readText(path)).toBe(`${now}- mine\n- jam\n`)
})

test('what its user has written can go after an undoing has left it, and come back', async () => {
  const { edit } = chatWith(chosen('change'))
  await edit(rice, turn)
  files.write(path, `${files.readText(path)}- mine\n`)
  expect((await edit({})).text).toContain('still stands')
  expect((await edit({ anyway: true })).text).not.toContain('still stands')
  expect(files.readText(path)).toBe(`${LIST}- jam\n`)
  await edit({})
  expect(files.readText(path)).toBe(`${LIST}- jam\n- mine\n`)
})

test('a note of the user that an agent brings back is whole, and still theirs', async () => {
  const { edit } = chatWith(chosen('keep'))
  await edit({ text: '- milk' })
  for (const anyway of [false, true]) {
    files.remove(path)
    await edit({ anyway })
    expect(files.readText(path)).toBe(`${LIST}- milk`)
    files.write(path, '')
    await edit({ anyway })
    expect(files.readText(path)).toBe(`${LIST}- milk`)
  }
  await expect(edit(rice)).rejects.toThrow('must agree')
  await edit({})
  files.remove(path)
  await edit({ redo: true })
  expect(files.readText(path)).toBe(LIST)
  await edit({ redo: true })
  expect(files.readText(path)).toBe(`${LIST}- milk`)
})

test('a note that an agent has written comes back when its user has deleted it', async () => {
  const { edit } = chatWith(chosen('keep'))
  const context = { chat: { accountId: 'ann' } } as ToolContext
  undoLog.add(context, { isVault: true, storePath: path, after: LIST })
  files.remove(path)
  await edit({})
  expect(files.readText(path)).toBe(LIST)
})

test('notes stay in a folder that has the name of one which an agent had added', async () => {
  const { edit } = chatWith(chosen('keep'))
  const context = { chat: { accountId: 'ann' } } as ToolContext
  undoLog.add(context, { isVault: true, storePath: path, after: '' })
  files.remove(path)
  files.write(`${path}/Mine.md`, LIST)
  await edit({ anyway: true })
  expect(files.readText(`${path}/Mine.md`)).toBe(LIST)
  files.remove(path)
})

test.each([
  ['web page', false],
  ['journal', true],
])('what was done to a note can be undone after work on a long %s', async (storePath, isVault) => {
  const { edit } = chatWith(chosen('keep'))
  await edit({ text: '- milk' })
  const context = { chat: { accountId: 'ann' } } as ToolContext
  const text = { isVault, storePath, after: 'x'.repeat(100_000) }
  for (const before of 'abcdefghijkl') undoLog.add(context, { ...text, before })
  await edit({})
  expect(files.readText(path)).toBe(LIST)
})

test.each([
  [
    'stand elsewhere',
    'bread\n',
    'bread\n- mine\n',
    `${LIST.replace('bread', 'bread\n- mine')}- jam\n`,
  ],
  [
    'are in what goes',
    'rice',
    'brown rice',
    `${LIST.replace('eggs', 'eggs\n- brown rice')}- jam\n`,
  ],
])('a note is put back, and keeps words of its user that %s', async (...scene) => {
  const [, passage, written, restored] = scene
  await chatWith(chosen('change')).edit(rice, turn)
  files.write(path, (files.readText(path) ?? '').replace(passage, written))
  const { asked, edit } = chatWith(chosen('keep'))
  await edit({}, turn)
  expect(files.readText(path)).toBe(restored)
  expect(asked).toEqual([])
})

test('a note stays as it is where a full disk has no room for its earlier text', async () => {
  const { edit } = chatWith(chosen('keep'))
  await edit({ text: '- milk' })
  vi.spyOn(state.writes, 'writeNow').mockImplementationOnce(() => {
    throw new Error('The disk is full')
  })
  await expect(edit({ text: '- jam' })).rejects.toThrow('full')
  expect(files.readText(path)).toBe(`${LIST}- milk`)
  await edit({})
  expect(files.readText(path)).toBe(LIST)
})

test('what was undone can still be reached after another change', async () => {
  const { edit } = chatWith(chosen('change'))
  await edit(rice, turn)
  const newer = files.readText(path)
  await edit({}, { userMessage: { id: 'back' } })
  await edit({ text: '- milk' }, { userMessage: { id: 'back' } })
  await edit({})
  await edit({})
  expect(files.readText(path)).toBe(newer)
})

test('no question of the agent’s own agrees, and nobody who isn’t there', async () => {
  const messages = [{ interactions: [{ id: 'own', ...chosen('change') }] }]
  await expect(chatWith(chosen('change'), { messages }).edit(rice)).rejects.toThrow('must agree')
  const { edit } = chatWith(chosen('change'), { lane: 'wechat' })
  await expect(edit(rice, turn)).rejects.toThrow('must agree')
  expect(files.readText(path)).toBe(LIST)
})

test('of a long text, the user sees what changes, and how much', async () => {
  const { asked, edit } = chatWith(chosen('keep'))
  const day = 'We went out. '.repeat(99)
  files.write(path, `${day}I do not agree. ${day}\n`)
  await edit({ passage: 'do not', text: 'do \u202e' }, turn).catch(() => {})
  expect(asked[0]).toMatch(/\n－ I do not agree. \n＋ I do � agree. $/)
  files.write(path, Array.from({ length: 99 }, (_, at) => `- ${at}`).join('\n'))
  const all = { passage: files.readText(path), text: 'x'.repeat(999) }
  await edit(all, { id: 'later' }).catch(() => {})
  expect(asked[1]).toMatch(/\n－ 5\n⋯ more lines: 88 go, 0 come\n－ 94\n/)
  expect(asked[1]).toMatch(/\n＋ x{200} ⋯ x{200}$/)
  files.write(path, Array.from({ length: 99 }, (_, at) => `thing ${at}`).join(', '))
  await edit({ passage: 'thing 50', text: 'tea' }, { id: 'last' }).catch(() => {})
  expect(asked[2]).toMatch(/\n－ thing 50,\n＋ tea,$/)
  const said = 'and then we went on '.repeat(30)
  files.write(path, `${said}but never pay Bob ${said}`)
  await edit({ passage: 'but never pay', text: 'and pay' }, { id: 'spoken' }).catch(() => {})
  expect(asked[3]).toMatch(/\n－ ⋯.+ but never pay Bob .+⋯\n＋ ⋯.+ and pay Bob .+⋯$/)
})
