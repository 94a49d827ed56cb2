import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { StateFolder } from '../../core/state/state-folder'
import { ProgramCalls } from '../calls/program-calls'
import { ProgramJobs } from '../jobs/program-jobs'
import { readPackage } from '../packages/package-file'
import { PackageImport } from '../packages/package-import'
import { packageOf, smallProgram } from '../test-programs'
import { confirmHost, isAgreedTo, recordReport, takeOverAgreements } from './agreements'
import { capabilityReport } from './capabilities'
import { ProgramStore } from './program-store'

const folder = mkdtempSync(join(tmpdir(), 'orbel-agreements-'))
const state = new StateFolder(folder)
afterAll(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

const programs = new ProgramStore(state)
const notes = programs.filesOf('ann')
notes.write('Journal/Today.md', 'Mine')

/** An agent writes a version of the program; gives its mark. */
function write(pkg: string, permissions: object, page = 'first'): string {
  const manifest = smallProgram(pkg, { permissions })['manifest.json']
  notes.write(`miniprog/${pkg}/manifest.json`, JSON.stringify(manifest))
  notes.write(`miniprog/${pkg}/jobs/read.js`, `const run = () => '${page}'`)
  notes.write(`miniprog/${pkg}/pages/main.html`, page)
  return programs.get('ann', pkg).updatedAt
}

/** What a page of the version gets; "yes", or the code of its refusal. */
async function ask(pkg: string, method: string, params: object, version?: string) {
  const calls = new ProgramCalls(undefined as never)
  new ProgramJobs(calls)
  const program = programs.get('ann', pkg)
  const call = { program, version, params, account: { id: 'ann' }, data: {}, tz: 'UTC' }
  return calls.run(method, { language: 'en', ...call } as never).then(
    () => 'yes',
    (error) => error.code,
  )
}

const facts = { host: 'web', language: 'en', isSet: () => false } as const

const VAULT = { vault: [{ path: 'Journal', access: 'read' }] }
const readNote = (version?: string) =>
  ask('diary', 'vault.read', { path: 'Journal/Today.md' }, version)

test('a rewritten program gets at no notes until the user agrees, and its old page goes on', async () => {
  const first = write('diary', VAULT)
  programs.get('ann', 'diary').record.grants.push({ pathPrefix: 'Journal', access: 'read' })
  expect(await readNote(first)).toBe('PERMISSION_DENIED')
  recordReport(programs.get('ann', 'diary'), 'web')
  confirmHost(programs.get('ann', 'diary'), 'web')
  expect(await readNote(first)).toBe('yes')

  const second = write('diary', VAULT, 'second')
  const program = programs.get('ann', 'diary')
  expect(isAgreedTo(program, 'web')).toBe(false)
  expect(await readNote(first)).toBe('yes')
  expect(await readNote(second)).toBe('PERMISSION_DENIED')
  expect(await readNote()).toBe('PERMISSION_DENIED')
  expect(await ask('diary', 'job.run', { name: 'read' }, first)).toBe('PERMISSION_DENIED')

  // An older app answers the report that it has shown, and none has been given out since.
  confirmHost(program, 'web')
  expect(() => confirmHost(program, 'web', first)).toThrow(
    expect.objectContaining({ code: 'VERSION_CHANGED' }),
  )
  expect(await readNote(second)).toBe('PERMISSION_DENIED')
  confirmHost(program, 'web', second)
  expect([await readNote(first), await readNote(second), await readNote()]).toEqual([
    'yes',
    'yes',
    'yes',
  ])
  expect(await ask('diary', 'job.run', { name: 'read' }, first)).toBe('yes')
})

test('a program that asks for other things than before gets none of them unasked', async () => {
  const first = write('grows', { ai: {} })
  confirmHost(programs.get('ann', 'grows'), 'web', first)
  const needsConfirm = () => capabilityReport(programs.get('ann', 'grows'), facts).needsConfirm
  expect(needsConfirm()).toBe(false)
  write('grows', { timer: {} }, 'second')
  expect(needsConfirm()).toBe(true)

  // Nor does the page that is still open get what the next version asks for.
  write('grows', VAULT, 'third')
  programs.get('ann', 'grows').record.grants.push({ pathPrefix: 'Journal', access: 'read' })
  const path = 'Journal/Today.md'
  expect(await ask('grows', 'vault.read', { path }, first)).toBe('PERMISSION_DENIED')
})

test('a program that asks to read writes nothing, however wide the folder is open', async () => {
  write('reader', VAULT)
  const program = programs.get('ann', 'reader')
  program.record.grants.push({ pathPrefix: 'Journal', access: 'write' })
  recordReport(program, 'web')
  confirmHost(program, 'web')
  const note = { path: 'Journal/Today.md', text: 'Theirs' }
  expect(await ask('reader', 'vault.read', note)).toBe('yes')
  expect(await ask('reader', 'vault.write', note)).toBe('PERMISSION_DENIED')
})

test('what the user agreed to at an older server stays agreed to, until the files change', async () => {
  const version = write('old', { ai: {} })
  const { record } = programs.get('ann', 'old')
  delete record.agreements
  record.confirmed = { web: '[["ai"],null,[],[]]' }
  const old = () => programs.get('ann', 'old')
  takeOverAgreements(old())
  expect([isAgreedTo(old(), 'web'), isAgreedTo(old(), 'desktop')]).toEqual([true, false])
  expect(write('old', { ai: {} }, 'second')).not.toBe(version)
  expect(isAgreedTo(old(), 'web')).toBe(false)
})

test('what lies in an open folder is open, and the list says so', () => {
  write('week', { vault: [{ path: 'Journal/Week', access: 'read' }] })
  const program = programs.get('ann', 'week')
  const noteOf = () => capabilityReport(program, facts).items[0]?.note
  expect(noteOf()).toBe('grant_on_use')
  program.record.grants.push({ pathPrefix: 'Journal', access: 'read' })
  expect(noteOf()).toBeUndefined()
})

test.each([
  ['timers alone', { timer: {} }, true],
  ['a model', { ai: {} }, false],
  ['sites', { net: { domains: ['a.test'] } }, false],
])('after a change, a program with %s asks only if something may leave it', (_, needs, stays) => {
  write('change', needs)
  const { updatedAt } = programs.get('ann', 'change')
  confirmHost(programs.get('ann', 'change'), 'web', updatedAt)
  write('change', needs, 'second')
  expect(isAgreedTo(programs.get('ann', 'change'), 'web')).toBe(stays)
  write('change', { ...needs, task: {} })
  expect(isAgreedTo(programs.get('ann', 'change'), 'web')).toBe(false)
})

test('a program in the place of one that was deleted among the notes has nothing of its rights', () => {
  write('lost', VAULT)
  const { record, save } = programs.get('ann', 'lost')
  record.grants.push({ pathPrefix: 'Journal', access: 'read' })
  record.secretBindings.KEY = 'BANK_KEY'
  save()
  notes.remove('miniprog/lost')
  const packages = new PackageImport(programs, undefined as never, undefined as never)
  const stranger = readPackage(packageOf(smallProgram('Lost', { permissions: VAULT })))
  packages.install({ id: 'ann' } as never, 'lost', stranger, 'en')
  expect(programs.get('ann', 'lost').record).toMatchObject({ grants: [], secretBindings: {} })
})
