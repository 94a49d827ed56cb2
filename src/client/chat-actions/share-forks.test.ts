import { expect, it, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/fetch.stub'
import { isWrittenByUser } from '@/foundation/records/chat-interactions'
import { shareForkMembers } from './share-forks'

const LINK = 'orbel://share/token-123/fork'

it('keeps a link until somebody has taken it up', async () => {
  const unused = () => Promise.reject(new Error('not asked for'))
  const account = { epoch: 0, cloudAuth: () => null }
  const client = shareForkMembers(account, { createSession: unused, getSession: unused })
  expect(client.handleShareForkDeepLinkUrl('https://server/s/token-123')).toBe(false)
  expect(client.handleShareForkDeepLinkUrl(LINK)).toBe(true)
  expect(client.peekShareForkDeepLink()).toEqual({ token: 'token-123' })

  const [gone, listener] = [vi.fn(), vi.fn()]
  client.onShareForkDeepLink(gone)()
  client.onShareForkDeepLink(listener)
  expect(listener).not.toHaveBeenCalled()
  await Promise.resolve()
  expect(listener.mock.calls).toEqual([[{ token: 'token-123' }]])
  expect(gone).not.toHaveBeenCalled()

  client.clearShareForkDeepLink()
  expect(client.peekShareForkDeepLink()).toBeNull()
  await expect(client.forkShare(' ', 'cloud')).rejects.toThrow('Share token is required')
  await expect(client.forkShare('token-123', 'cloud')).rejects.toThrow('需要先登录')
})

it('gives the copy the title of the shared chat, and none of its words count as the user’s', async () => {
  const createSession = vi.fn()
  const account = { epoch: 0, cloudAuth: () => TEST_AUTH }
  const { forkShare } = shareForkMembers(account, { createSession, getSession: vi.fn() })
  const messages = [{ id: 'm', role: 'user', content: 'Hello' }]
  answerFetch([200, { title: `${'a'.repeat(99)}🐣`, allowFork: true, messages }])
  await forkShare('token-123', 'local')
  const [{ title, initialMessages }] = createSession.mock.lastCall!
  expect(title).toBe(`Fork · ${'a'.repeat(99)}`)
  expect(initialMessages.map(isWrittenByUser)).toEqual([false])
})
