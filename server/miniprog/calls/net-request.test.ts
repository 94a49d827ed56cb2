/*
 * Checks where netRequest connects and how it marks the end of a body, without leaving this
 * computer. The DNS lookup and the https request are replaced, and both follow the shared `net`:
 * with a port set, requests go to a real local server over plain http; with port 0, they only
 * record the address and fail.
 */
import { EventEmitter } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, test, vi } from 'vitest'
import { netRequest } from './net-request'
import type { ProgramCall } from './program-call'

/** Where the name leads, and where the request goes in the end; `port` is that of a site to reach here. */
const net = vi.hoisted(() => ({ address: '', reached: '', port: 0 }))

vi.mock('node:dns/promises', () => ({
  lookup: async () => ({ address: net.address, family: 4 }),
}))

type Lookup = (
  name: string,
  options: object,
  found: (error: null, targets: { address: string }[]) => void,
) => void

vi.mock('node:https', () => ({
  request({ hostname }: URL, { lookup, ...options }: { lookup: Lookup }, onAnswer: () => void) {
    // The given lookup is left out here, so that the request reaches the local server although
    // `net.address` names another target.
    if (net.port) return request({ ...options, host: '127.0.0.1', port: net.port }, onAnswer)
    return Object.assign(new EventEmitter(), {
      end(this: EventEmitter) {
        lookup(hostname, {}, (_, [target]) => {
          net.reached = target?.address ?? ''
        })
        // askOutside listens for errors before it calls end; without a listener, this emit would
        // throw. It turns the error into NETWORK_ERROR.
        this.emit('error', new Error('nobody is there'))
      },
    })
  },
}))

function ask(params: object) {
  const rights = { capabilities: [], domains: ['site.test'], vault: [], secrets: [] }
  const agreements = [{ version: '1', host: 'web', rights }]
  const call = {
    program: { updatedAt: '1', record: { agreements } },
    params: { url: 'https://site.test/', ...params },
  }
  return netRequest(call as unknown as ProgramCall, () => undefined)
}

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
  await expect(ask({})).rejects.toMatchObject({ code })
  expect(net.reached).toBe(code === 'NETWORK_ERROR' ? address : '')
})

test.each([
  ['GET', {}],
  ['DELETE', {}],
  ['POST', { 'Content-Length': '0' }],
  ['POST', { 'transfer-encoding': 'identity' }],
  ['PUT', { Trailer: 'a' }],
])('a body sent with %s and %j is no second request, to somebody else', async (method, headers) => {
  // Shaped like a request of its own: if the length were missing or 0, the server could read these
  // bytes as a second request. Heard once and whole, they were a body.
  const body = 'GET /words HTTP/1.1\r\nHost: elsewhere.test\r\n\r\n'
  const heard: string[] = []
  const site = createServer(async (request, response) => {
    heard.push(await text(request))
    response.end('"done"')
  })
  await new Promise<void>((resolve) => site.listen(0, '127.0.0.1', resolve))
  Object.assign(net, { address: '203.0.113.7', port: (site.address() as AddressInfo).port })
  try {
    expect(await ask({ method, headers, body })).toMatchObject({ value: { body: 'done' } })
    expect(heard).toEqual([body])
  } finally {
    // `net` is shared by all tests here, so a port left behind would send later requests to a
    // closed server.
    net.port = 0
    site.close()
  }
})
