import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { StateFolder } from './state-folder'

test('a state folder belongs to one running server at a time', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-state-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const claimFor = (pid: number) => writeFileSync(join(folder, 'server.pid'), String(pid))

  claimFor(process.ppid)
  expect(() => new StateFolder(folder)).toThrow(`process ${process.ppid}`)
  claimFor(spawnSync('true').pid)
  new StateFolder(folder).close()
})
