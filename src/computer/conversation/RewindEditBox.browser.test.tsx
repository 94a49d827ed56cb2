import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '@/orbels/render-with-client'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { HarnessMessage } from '../link/harness-records'
import type { ComputerChat } from '../screen/computer-chat'
import { createComputerStore } from '../screen/computer-core'
import { RewindEditBox } from './RewindEditBox'

afterEach(() => vi.restoreAllMocks())

test('a message written anew takes those after it away only when the user agrees', async () => {
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  const messages = ['m0', 'm1', 'm2', 'm3'].map((id) => ({ id }) as HarnessMessage)
  const view = { messages, messagesRevision: 4 }
  const store = createComputerStore()
  const submitComputerTurn = vi.fn(async () => store.set({ errorText: COMPUTER_TEXTS.noVision }))
  const chat = { core: { store }, sending: { submitComputerTurn } } as unknown as ComputerChat
  const edit = { messageId: 'm1', text: 'Better' }
  const box = { chat, edit, view }
  await renderWithClient({}, <RewindEditBox {...box} canSend />)
  const send = page.getByRole('button', { name: COMPUTER_TEXTS.send })
  await send.click()
  await expect.poll(() => agree.mock.calls).toEqual([[expect.stringContaining('3 条')]])
  expect(submitComputerTurn).not.toHaveBeenCalled()
  await send.click()
  const turn = { content: 'Better', rewindFromMessageId: 'm1', expectedRevision: 4 }
  await expect.poll(() => submitComputerTurn.mock.calls).toEqual([[turn]])
  // The end of the list, where other errors stand, may be far away.
  await expect.element(page.getByRole('alert')).toHaveTextContent(COMPUTER_TEXTS.noVision)
})
