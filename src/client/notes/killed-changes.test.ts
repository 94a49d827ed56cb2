import { expect, it, vi } from 'vitest'
import { killAfter } from '@/platform/files/files.killed'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { createMemoryHost } from '@/platform/host.memory'
import { openTestVault, readTestVault, type TestVault } from './test-vault'

const TEXTS = {
  'notes/plan.md': 'Words of the plan, ![](img/a.png)',
  'notes/img/a.png': 'Words of the picture',
  'diary.md': 'Words of the diary, [[plan]] [plan](notes/plan.md)',
  'notes/plan.sync-conflict-phone.md': 'Words of the copy',
}

const changes: Record<string, (client: TestVault) => Promise<unknown>> = {
  rename: (client) => client.vaultRename('notes/plan.md', 'notes/idea.md'),
  'rename of a folder': (client) => client.vaultRename('notes', 'ideas'),
  duplicate: (client) => client.vaultDuplicate('notes/plan.md'),
  move: (client) =>
    client.vaultMove({
      sourcePath: 'notes/plan.md',
      targetDir: 'archive',
      moveReferences: ['notes/img/a.png'],
    }),
  'move of a folder': (client) =>
    client.vaultMove({ sourcePath: 'notes', targetDir: 'archive', moveReferences: [] }),
}

/** More than any of the changes makes in the file system. */
const STEPS = 12

it.each(Object.entries(changes))(
  'a kill at any moment of a %s loses no words',
  async (_, change) => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    for (let steps = 0; steps <= STEPS; steps++) {
      const files = createMemoryFiles()
      await openTestVault(TEXTS, createMemoryHost({ files }))
      const killed = await openTestVault({}, createMemoryHost({ files: killAfter(steps, files) }))
      await change(killed).catch(() => undefined)

      const restarted = await openTestVault({}, createMemoryHost({ files }))
      const found = Object.values(await readTestVault(restarted)).join('\n')
      for (const text of Object.values(TEXTS)) expect(found).toContain(text.split(',')[0])
    }
  },
)
