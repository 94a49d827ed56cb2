import { expect, it, vi } from 'vitest'
import { onNetworkReturn } from './network-return'

it('tells when a page wakes up, whose connections are lost, but not when it is loaded', () => {
  const returned = vi.fn()
  const stop = onNetworkReturn(returned)
  const show = (persisted: boolean) =>
    window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted }))
  show(false)
  expect(returned).not.toHaveBeenCalled()
  show(true)
  expect(returned).toHaveBeenCalledOnce()
  stop()
  show(true)
  expect(returned).toHaveBeenCalledOnce()
})
