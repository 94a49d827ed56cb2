import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '@/orbels/render-with-client'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'
import { RewindEditBox } from './RewindEditBox'

afterEach(() => vi.restoreAllMocks())

test('a message written anew takes those after it away only when the user agrees', async () => {
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  const submitComputerTurn = vi.fn(async () => {})
  const chat = { core: {}, sending: { submitComputerTurn } } as unknown as ComputerChat
  const edit = { messageId: 'm1', text: 'Better' }
  await renderWithClient({}, <RewindEditBox chat={chat} edit={edit} count={3} />)
  const send = page.getByRole('button', { name: COMPUTER_TEXTS.send })
  await send.click()
  await expect.poll(() => agree.mock.calls).toHaveLength(1)
  expect(submitComputerTurn).not.toHaveBeenCalled()
  await send.click()
  const turn = { content: 'Better', rewindFromMessageId: 'm1' }
  await expect.poll(() => submitComputerTurn.mock.calls).toEqual([[turn]])
})
