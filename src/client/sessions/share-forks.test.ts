import { expect, it, vi } from 'vitest'
import { Listeners } from '@/foundation/state/listeners'
import { shareForkMembers } from './share-forks'

const LINK = 'orbel://share/token-123/fork'

it('keeps a link until somebody has taken it up', async () => {
  const unused = () => Promise.reject(new Error('not asked for'))
  const client = shareForkMembers({
    accountEpoch: 0,
    createSession: unused,
    getSession: unused,
    _getCloudAuth: () => null,
    _pendingShareForkToken: null,
    _shareForkListeners: new Listeners(),
  })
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
