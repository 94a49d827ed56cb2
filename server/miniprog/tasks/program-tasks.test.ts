import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { mayUse } from '../../agent/agent-tool'
import { createCore } from '../../core/create-core'
import { ProgramCalls } from '../calls/program-calls'
import type { ProgramSecrets } from '../program/program-secrets'
import { ProgramTasks } from './program-tasks'

test('a program’s agent gets at nothing of its user’s, also when its run is no longer kept', () => {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-tasks-'))
  const settings = { port: 0, stateFolder, demoPassword: '', modelPace: 0, faults: false }
  const core = createCore({ ...settings, pages: 'none' })
  onTestFinished(() => {
    core.state.close()
    rmSync(stateFolder, { recursive: true })
  })
  new ProgramTasks(core, new ProgramCalls({} as ProgramSecrets))
  const own = core.chats.create('ann', { title: 'Own' })
  const work = core.chats.create('ann', { title: 'Work', unlisted: true })
  expect([own, work].map((chat) => mayUse('vault.read', chat, core))).toEqual([true, false])
})
