import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { StateFolder } from '../../core/state/state-folder'
import { ProgramCalls } from '../calls/program-calls'
import { ProgramStore } from '../program/program-store'
import { smallProgram } from '../test-programs'
import { ProgramJobs } from './program-jobs'

const folder = mkdtempSync(join(tmpdir(), 'orbel-jobs-'))
const state = new StateFolder(folder)
afterAll(() => {
  state.close()
  rmSync(folder, { recursive: true })
})

test('jobs without end wait for each other, and hold up nobody else', async () => {
  const programs = new ProgramStore(state)
  const calls = new ProgramCalls(undefined as never)
  const jobs = new ProgramJobs(calls)
  const running: string[] = []
  let finish = () => {}
  const end = new Promise<void>((resolve) => (finish = resolve))
  calls.add('hold', async ({ account }) => {
    running.push(account.id)
    await end
    return {}
  })
  function start(id: string) {
    const files = programs.filesOf(id)
    files.write(
      'miniprog/busy/manifest.json',
      JSON.stringify(smallProgram('Busy')['manifest.json']),
    )
    files.write('miniprog/busy/jobs/hold.js', `const run = () => orbel.call('hold')`)
    const program = programs.get(id, 'busy')
    return jobs.run({ account: { id }, program, params: {} } as never, 'hold', {}).then(
      () => 'done',
      (error) => error.code,
    )
  }
  const outcomes = ['ann', 'ann', 'ann', 'ann', 'bob'].map(start)
  await expect.poll(() => running.toSorted()).toEqual(['ann', 'ann', 'ann', 'bob'])
  finish()
  expect(await Promise.all(outcomes)).toEqual(Array(5).fill('done'))
})
