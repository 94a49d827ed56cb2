import { expect, test } from 'vitest'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { collectWrittenFiles } from './written-files'

const replyWith = (...tools: Partial<ToolExecution>[]) =>
  ({
    role: 'assistant',
    toolExecutions: tools.map((tool) => ({ status: 'success', ...tool })),
  }) as ChatMessage

test.each([
  ['kb.write', { result: 'Done. Saved to Notes: "vault/a b.md"' }, 'Wrote a b.md', 'a b.md', true],
  ['file_write', { summary: 'Wrote 12 chars to src/a.ts' }, 'Wrote a.ts', 'src/a.ts', false],
  ['python.run', { summary: 'Created workspace/plot.png' }, 'Wrote plot.png', 'plot.png', false],
])('reads the file of %s from its words', (toolName, words, label, path, isVault) => {
  expect(collectWrittenFiles([replyWith({ toolName, ...words })])).toEqual([
    { label, path, isVault },
  ])
})

test('tells new files from changed ones, and lists each once', () => {
  const change = { path: 'a/x.md', isVault: true, contentAfter: '' }
  const files = collectWrittenFiles([
    replyWith(
      { toolName: 'vault.write', structuredPaths: [{ ...change, previousContent: '' }] },
      { toolName: 'vault.write', structuredPaths: [change, { ...change, path: 'new.md' }] },
      { toolName: 'file.write', structuredPaths: [{ ...change, isVault: false }] },
      { toolName: 'vault.write', structuredPaths: [{ path: 'old.md', isVault: false }] },
      { toolName: 'vault.write', status: 'error', summary: 'Created failed.md' },
      { toolName: 'vault.read', summary: 'Created nothing.md' },
    ),
  ])
  expect(files.map(({ label, isVault }) => [label, isVault])).toEqual([
    ['Updated x.md', true],
    ['Created new.md', true],
    ['Created x.md', false],
    ['Created old.md', true],
  ])
})
