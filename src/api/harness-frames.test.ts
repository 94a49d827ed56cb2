import { expect, it } from 'vitest'
import {
  harnessConnectUrl,
  isHarnessErrorPayload,
  makeHarnessFrame,
  parseHarnessFrame,
  withDeviceIdQuery,
  withQueryAuth,
} from './harness-frames'

it('puts into a frame only what it was given', () => {
  const ts = expect.stringMatching(/^\d{4}-.*Z$/)
  expect(makeHarnessFrame('ping', undefined, '')).toEqual({ v: 1, type: 'ping', ts })
  expect(Object.keys(makeHarnessFrame('ping'))).toEqual(['v', 'type', 'ts'])
  expect(makeHarnessFrame('x', null, 'a')).toEqual({ v: 1, id: 'a', type: 'x', ts, payload: null })
})

it('reads its own frames and refuses others', () => {
  const frame = { ...makeHarnessFrame('anything', false), more: 1 }
  expect(parseHarnessFrame(JSON.stringify(frame))).toEqual(frame)
  for (const text of ['', 'null', '[]', '{"v":"1","type":"x"}', '{"v":2,"type":"x"}', '{"v":1}']) {
    expect(parseHarnessFrame(text), text).toBeNull()
  }
  expect(isHarnessErrorPayload({ code: 'a', message: '' })).toBe(true)
  expect(isHarnessErrorPayload({ code: 'a' })).toBe(false)
})

it('signs in by the address, replacing what stood there', () => {
  const relay = harnessConnectUrl('https://server:13010/app?x=1')
  expect(relay).toBe('wss://server:13012/harness/v1/connect')
  expect(withDeviceIdQuery(relay, 'a b')).toBe(`${relay}?device_id=a+b`)
  expect(withQueryAuth(`${relay}?access_token=old`, 'new', 'phone')).toBe(
    `${relay}?access_token=new&device_id=phone`,
  )
})
