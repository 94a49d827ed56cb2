import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { StateFolder } from '../core/state/state-folder'
import { Vault } from './vault'
import { openVaultStore } from './vault-store'

test('a vault gives out its own contents and no other file of the server', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-vault-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const state = new StateFolder(folder)
  const bytes = new TextEncoder().encode('secret')
  const { record, contents } = openVaultStore(state, 'me')
  const world = {
    now: Date.now,
    newId: () => 'v1',
    totalBytes: 100,
    maxFileBytes: 100,
    transferOf: () => ({ url: '' }),
  }
  const vault = new Vault(record, contents, world)
  vault.answer({ op: 'begin_upload', path: 'a.md', size: bytes.length })
  vault.receive('v1', bytes)
  state.writeFile('other/diary', bytes)

  expect(vault.read('v1')).toEqual(bytes)
  expect(vault.read('../../other/diary')).toBeUndefined()
  state.close()
})
