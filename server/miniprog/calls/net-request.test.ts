import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { netRequest } from './net-request'
import type { ProgramCall } from './program-call'

/** Where the name leads, and where the request goes in the end. */
const net = vi.hoisted(() => ({ address: '', reached: '' }))

vi.mock('node:dns/promises', () => ({
  lookup: async () => ({ address: net.address, family: 4 }),
}))

type Lookup = (
  name: string,
  options: object,
  found: (error: null, targets: { address: string }[]) => void,
) => void

vi.mock('node:https', () => ({
  request: ({ hostname }: URL, { lookup }: { lookup: Lookup }) =>
    Object.assign(new EventEmitter(), {
      end(this: EventEmitter) {
        lookup(hostname, {}, (_, [target]) => {
          net.reached = target?.address ?? ''
        })
        this.emit('error', new Error('nobody is there'))
      },
    }),
}))

test.each([
  ['127.0.0.1', 'PERMISSION_DENIED'],
  ['0.0.0.0', 'PERMISSION_DENIED'],
  ['10.1.2.3', 'PERMISSION_DENIED'],
  ['100.100.0.1', 'PERMISSION_DENIED'],
  ['169.254.169.254', 'PERMISSION_DENIED'],
  ['172.31.0.1', 'PERMISSION_DENIED'],
  ['192.168.1.1', 'PERMISSION_DENIED'],
  ['239.255.255.250', 'PERMISSION_DENIED'],
  ['172.32.0.1', 'NETWORK_ERROR'],
  ['203.0.113.7', 'NETWORK_ERROR'],
])('a name that leads to %s ends in %s', async (address, code) => {
  Object.assign(net, { address, reached: '' })
  const rights = { capabilities: [], domains: ['site.test'], vault: [], secrets: [] }
  const agreements = [{ version: '1', host: 'web', rights }]
  const call = {
    program: { updatedAt: '1', record: { agreements } },
    params: { url: 'https://site.test/' },
  }
  const answer = netRequest(call as unknown as ProgramCall, () => undefined)
  await expect(answer).rejects.toMatchObject({ code })
  expect(net.reached).toBe(code === 'NETWORK_ERROR' ? address : '')
})
