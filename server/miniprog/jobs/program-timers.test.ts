import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StateFolder } from '../../core/state/state-folder'
import { ProgramCalls } from '../calls/program-calls'
import { confirmHost } from '../program/agreements'
import { ProgramStore } from '../program/program-store'
import { smallProgram } from '../test-programs'
import { ProgramTimers } from './program-timers'

const folder = mkdtempSync(join(tmpdir(), 'orbel-timers-'))
let state: StateFolder

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2030-01-01T07:00:00Z') })
  state = new StateFolder(folder)
})
afterEach(() => {
  vi.useRealTimers()
  state.close()
  rmSync(folder, { recursive: true })
})

test('each timer runs once when it is due, and a slow one holds up no other program', async () => {
  const programs = new ProgramStore(state)
  const { 'manifest.json': manifest } = smallProgram('Clock', {
    permissions: { timer: {}, task: {} },
  })
  const install = (id: string) => {
    programs.filesOf(id).write('miniprog/clock/manifest.json', JSON.stringify(manifest))
    const program = programs.get(id, 'clock')
    confirmHost(program, 'web', program.updatedAt)
    program.record.orbelId = 'ada'
    return program
  }
  const program = install('ann')

  const begun: string[] = []
  let finishFirst = () => {}
  const task = vi.fn(async (_: unknown, { name }: { name: string }) => {
    begun.push(name)
    if (begun.length === 1) await new Promise<void>((resolve) => (finishFirst = resolve))
  })
  const accounts = { all: () => [{ id: 'ann' }, { id: 'bob' }] }
  const calls = new ProgramCalls(undefined as never)
  const timers = new ProgramTimers({ accounts, state } as never, programs, calls, {
    job: task,
    task,
  })
  timers.set({ program }, { name: 'slow', cron: '0 8 * * *', goal: 'x' })
  timers.set({ program }, { name: 'once', cron: '2030-01-01T08:00:00', goal: 'x' })
  timers.set({ program: install('bob') }, { name: "bob's", cron: '0 8 * * *', goal: 'x' })

  vi.setSystemTime(Date.parse('2030-01-01T08:00:01Z'))
  const firstLook = timers.runDue()
  await timers.runDue()
  expect(begun).toEqual(['slow', "bob's"])
  finishFirst()
  await firstLook
  expect(begun).toEqual(['slow', "bob's", 'once'])
  expect(program.record.timers.map(({ nextRunAt }) => nextRunAt)).toEqual([
    '2030-01-02T08:00:00.000Z',
    null,
  ])

  // The program is rewritten, and wants more: what is due waits until the user agrees.
  const wants = { ...(manifest as object), permissions: { timer: {}, ai: {} } }
  programs.filesOf('bob').write('miniprog/clock/manifest.json', JSON.stringify(wants))
  vi.setSystemTime(Date.parse('2030-01-02T08:00:01Z'))
  await timers.runDue()
  expect(begun.slice(3)).toEqual(['slow'])
  const changed = programs.get('bob', 'clock')
  confirmHost(changed, 'web', changed.updatedAt)
  await timers.runDue()
  expect(begun.slice(3)).toEqual(['slow', "bob's"])
})
