import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { chatOf, testScreen } from '../state/test-core'
import { useOpenChatReports } from './use-open-chat-reports'

test('the client looks after the open chat for as long as the screen is there', async () => {
  const setFocusedCloudSessionId = vi.fn()
  const { core } = testScreen([chatOf('c1', [])], { setFocusedCloudSessionId })
  const screen = await renderHook(() => useOpenChatReports(core, { orbels: [], butler: null }))
  expect(setFocusedCloudSessionId).toHaveBeenLastCalledWith('c1')
  await screen.unmount()
  expect(setFocusedCloudSessionId).toHaveBeenLastCalledWith(null)
})
