import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { MobileClient } from '@/client/mobile-client'
import { renderWithClient } from '@/orbels/render-with-client'
import { createComputerChat } from '../screen/computer-chat'
import { forgetReturned, putBack } from '../sending/composer-state'
import type { OutgoingTurn } from '../sending/outbox'
import { ComputerComposer } from './ComputerComposer'

test('whoever takes messages back goes on at their end, and stays where they write when one arrives after all', async () => {
  const chat = createComputerChat({} as MobileClient, () => {
    throw new Error('Nothing is sent here')
  })
  const client = {
    onAuthStateChanged: () => () => {},
    getAsrStatus: () => null,
    isAsrFeatureAvailable: () => false,
    getAsrCredentialAuth: () => null,
  }
  await renderWithClient(client, <ComputerComposer chat={chat} />)
  const { composer } = chat.core
  for (const content of ['Milk', 'Bread']) {
    putBack(composer, { intentId: content, content, pickedImages: [] as object[] } as OutgoingTurn)
  }
  const field = page.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  await userEvent.keyboard(', please')
  await expect.element(field).toHaveValue('Bread\nMilk, please')

  await userEvent.keyboard('{ArrowUp}{Home}')
  forgetReturned(composer, 'Milk')
  await userEvent.keyboard('White ')
  await expect.element(field).toHaveValue('White Bread\nMilk, please')
})
