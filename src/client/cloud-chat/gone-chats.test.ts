import { expect, test, vi } from 'vitest'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { GoneChats } from './gone-chats'

test('words that were never sent wait for a screen, and only for who wrote them', async () => {
  const images = [{ mimeType: 'image/png', base64: 'AAAA' }]
  const message = { id: 'm', role: 'user', createdAt: '', clientDelivery: 'failed' } as const
  const lost = (content: string) =>
    newChatSession({ title: 'Trip', messages: [{ ...message, content, images }] })
  const [first, second] = [lost('Mine'), lost('Of the one before')]
  const { account, chats } = await openTestOwners(first, second)
  const gone = new GoneChats(account, chats)
  const found = vi.fn()
  gone.remove(first)
  gone.onUnsentWords(found)()
  expect(found).toHaveBeenCalledExactlyOnceWith({ chatTitle: 'Trip', text: 'Mine', images })

  gone.remove(second)
  account.replace({ ...account.state, user: { ...account.state.user!, id: 'u2' } })
  gone.onUnsentWords(found)
  expect(found).toHaveBeenCalledOnce()
})
