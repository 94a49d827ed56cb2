import { expect, test, vi } from 'vitest'
import { createMemoryHost } from '@/platform/host.memory'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { UndoLog } from './undo-log'

const openWorkspaces = () => new VaultFileSystem('prod', 'workspace', createMemoryHost())

test('a change that waits stays out of the log of who signs in meanwhile', async () => {
  const workspaces = openWorkspaces()
  workspaces.setRootDir('users/ann/workspace')
  const log = new UndoLog(workspaces)
  const file = { isVault: true, storePath: 'a.md' }
  const change = { ...file, before: 'Of Ann', sessionId: '', replyId: '' }
  const added = [log.add(change), log.add(change)]
  workspaces.setRootDir('users/ben/workspace')
  await Promise.allSettled(added)
  expect(await log.planRestore(file)).toBeUndefined()
})

test('a deleted chat takes its files along, and has the log written anew only for them', async () => {
  const workspaces = openWorkspaces()
  const log = new UndoLog(workspaces)
  const file = { isVault: false, storePath: 'sessions/chat/a.md' }
  await log.add({ ...file, after: 'New', sessionId: 'chat', replyId: '' })
  const write = vi.spyOn(workspaces, 'writeFileText')
  await log.forget('other')
  expect(write).not.toHaveBeenCalled()
  await log.forget('chat')
  expect(await log.planRestore(file)).toBeUndefined()
})
