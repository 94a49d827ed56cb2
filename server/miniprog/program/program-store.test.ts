import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { StateFolder } from '../../core/state/state-folder'
import { isOpenTo } from '../calls/vault-calls'
import { ProgramStore } from './program-store'

test('a program that the disk no longer gives is a broken one, and hides no other', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-programs-'))
  const state = new StateFolder(folder)
  const programs = new ProgramStore(state)
  const files = programs.filesOf('ann')
  files.write('miniprog/lost/manifest.json', '{}')
  const contents = join(folder, 'ann', 'vault-contents')
  for (const name of readdirSync(contents)) {
    rmSync(join(contents, name))
    mkdirSync(join(contents, name))
  }
  files.write('miniprog/whole/manifest.json', '{}')

  const told = vi.spyOn(console, 'error').mockReturnValue()
  const [lost, whole] = programs.names('ann').map((pkg) => programs.get('ann', pkg))
  expect(lost?.errors).toEqual(['manifest.json is missing'])
  expect(whole?.errors).not.toContain('manifest.json is missing')
  expect(told).toHaveBeenCalledWith(expect.stringContaining('miniprog/lost'), expect.any(Error))
  state.close()
  rmSync(folder, { recursive: true })
})

test('what a deleted program still has under way gets at no notes', () => {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-programs-'))
  const state = new StateFolder(folder)
  const programs = new ProgramStore(state)
  programs.filesOf('ann').write('miniprog/diary/manifest.json', '{}')
  const atWork = programs.get('ann', 'diary')
  atWork.record.grants = [{ pathPrefix: 'Journal', access: 'write' }]
  expect(isOpenTo(atWork, 'Journal/Today.md', 'read')).toBe(true)
  programs.remove('ann', 'diary')
  expect(isOpenTo(atWork, 'Journal/Today.md', 'read')).toBe(false)
  state.close()
  rmSync(folder, { recursive: true })
})
