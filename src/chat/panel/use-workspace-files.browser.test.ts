import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { MobileClient } from '@/client/mobile-client'
import { chatOf } from '../state/test-core'
import { useWorkspaceFiles } from './use-workspace-files'

test('a file that a reply wrote is listed beside the open chat', async () => {
  const paths = ['b.md']
  const client = {
    ensureSessionWorkspace: async () => {},
    listSessionWorkspace: async () => paths.map((path) => ({ path, isDirectory: false, size: 1 })),
  } as unknown as MobileClient
  const { result, rerender } = await renderHook(
    (chat = chatOf('c1', [])) => useWorkspaceFiles(client, chat),
    { initialProps: chatOf('c1', []) },
  )
  const listed = () => result.current.files.map(({ path }) => path)
  await expect.poll(listed).toEqual(['b.md'])
  paths.push('a.md')
  await rerender(chatOf('c1', []))
  await expect.poll(listed).toEqual(['a.md', 'b.md'])
})
