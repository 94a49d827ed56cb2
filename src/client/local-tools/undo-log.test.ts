import { expect, test } from 'vitest'
import { createMemoryHost } from '@/platform/host.memory'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { UndoLog } from './undo-log'

test('a change that waits stays out of the log of who signs in meanwhile', async () => {
  const workspaces = new VaultFileSystem('prod', 'workspace', createMemoryHost())
  workspaces.setRootDir('users/ann/workspace')
  const log = new UndoLog(workspaces)
  const file = { isVault: true, storePath: 'a.md' }
  const change = { ...file, before: 'Of Ann', sessionId: '', replyId: '' }
  const added = [log.add(change), log.add(change)]
  workspaces.setRootDir('users/ben/workspace')
  await Promise.allSettled(added)
  expect(await log.planRestore(file)).toBeUndefined()
})
