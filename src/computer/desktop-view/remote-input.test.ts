import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { chooseDesktopScreen } from './choose-desktop-screen'
import { type DesktopInputMessage, DesktopInputSocket } from './desktop-input-socket'
import { formatCountdown } from './format-countdown'
import { KeyboardInput } from './keyboard-input'
import { PointerInput } from './pointer-input'
import { canvasPosition } from './pointer-position'

let sent: DesktopInputMessage[]
const send = (message: DesktopInputMessage) => sent.push(message)

beforeEach(() => {
  vi.useFakeTimers()
  sent = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  [
    { clientX: 10, clientY: 300 },
    { x: 0, y: 400 },
  ],
  [
    { clientX: 205, clientY: 300 },
    { x: 640, y: 400 },
  ],
  // Below the picture there is black.
  [
    { clientX: 400, clientY: 999 },
    { x: 1279, y: 799 },
  ],
])('the point %j of a phone is %j of the screen', (point, place) => {
  const frame = { left: 10, top: 50, width: 390, height: 500 }
  const canvas = { width: 1280, height: 800 }
  expect(canvasPosition(point, frame, { width: 640, height: 400 }, canvas)).toEqual(place)
})

it('fast movements are told in steps of 33 ms, and never lead back behind a click', () => {
  const pointer = new PointerInput(send)
  pointer.move({ x: 1, y: 1 })
  pointer.move({ x: 2, y: 2 })
  vi.advanceTimersByTime(33)
  pointer.move({ x: 3, y: 3 })
  pointer.press('down', 2, { x: 9, y: 9 })
  vi.advanceTimersByTime(100)
  expect(sent).toEqual([
    { t: 'move', x: 2, y: 2 },
    { t: 'down', b: 'right', x: 9, y: 9 },
    { t: 'move', x: 9, y: 9 },
  ])
})

it('a wheel turns in whole steps, and what is left over counts later', () => {
  const pointer = new PointerInput(send)
  const place = { x: 5, y: 5 }
  for (const [deltaY, deltaMode] of [
    [250, 0],
    [50, 0],
    [40, 1],
    [99_999, 0],
    [-30, 0],
  ] as const) {
    pointer.wheel({ deltaX: 0, deltaY, deltaMode }, place)
  }
  expect(sent.map((message) => message.t === 'wheel' && message.dy)).toEqual([2, 1, 13, 20, 20])
})

const press = (key: string, more: Partial<KeyboardEvent> = {}) =>
  ({ key, code: '', preventDefault: vi.fn(), stopPropagation: vi.fn(), ...more }) as never

it('keys are told as keys, other signs as text, and nothing stays held', () => {
  const keyboard = new KeyboardInput(send)
  keyboard.down(press('Shift', { code: 'ShiftLeft' }))
  keyboard.down(press('A', { code: 'KeyA' }))
  keyboard.down(press('é'))
  keyboard.down(press('n', { isComposing: true }))
  keyboard.down(press('Enter', { keyCode: 229 }))
  keyboard.release()
  // With Shift let go first, the same key comes up under another name.
  keyboard.down(press('A', { code: 'KeyA' }))
  keyboard.up(press('a', { code: 'KeyA' }))
  const key = (name: string, down: boolean) => ({ t: 'key', key: name, down })
  expect(sent).toEqual([
    key('Shift_L', true),
    key('A', true),
    { t: 'text', text: 'é' },
    key('Shift_L', false),
    key('A', false),
    key('A', true),
    key('A', false),
  ])
})

it('a sign made with AltGr is no shortcut, though Windows tells of Control; with Control it is one', () => {
  const keyboard = new KeyboardInput(send)
  keyboard.down(press('Control', { code: 'ControlLeft', ctrlKey: true }))
  keyboard.down(press('AltGraph', { code: 'AltRight', ctrlKey: true }))
  keyboard.down(press('[', { code: 'Digit8', ctrlKey: true }))
  keyboard.down(press('@', { code: 'KeyQ' }))
  expect(sent).toEqual([
    { t: 'key', key: 'Control_L', down: true },
    { t: 'key', key: 'bracketleft', down: true },
    { t: 'key', key: 'Control_L', down: false },
    { t: 'key', key: 'at', down: true },
  ])
})

it('the input comes back after a loss, as soon as the server lets it, but not to a screen that is gone', () => {
  const sockets: { url: string; onclose: (event: object) => void }[] = []
  vi.stubGlobal(
    'WebSocket',
    class {
      onclose = () => {}
      constructor(readonly url: string) {
        sockets.push(this)
      }
    },
  )
  let url: string | undefined = 'ws://first'
  const states: string[] = []
  const input = new DesktopInputSocket({
    getUrl: () => url,
    onState: (state) => states.push(state),
    onError: () => {},
  })
  const opensAfter = (code: number, ms: number) => {
    const before = sockets.length
    sockets.at(-1)?.onclose({ code, reason: '' })
    vi.advanceTimersByTime(ms - 1)
    expect(sockets).toHaveLength(before)
    vi.advanceTimersByTime(1)
    expect(sockets).toHaveLength(before + 1)
  }
  input.connect()
  opensAfter(1006, 2000)
  opensAfter(1006, 4000)
  opensAfter(4401, 3000)

  // Without an address it waits for the heartbeat that brings one.
  url = undefined
  sockets.at(-1)?.onclose({ code: 4408, reason: '' })
  vi.advanceTimersByTime(60_000)
  url = 'ws://second'
  input.connect()
  expect(sockets.at(-1)?.url).toBe('ws://second')

  const count = sockets.length
  sockets.at(-1)?.onclose({ code: 4404, reason: '' })
  vi.advanceTimersByTime(60_000)
  input.connect()
  expect(sockets).toHaveLength(count)
  expect(states.at(-1)).toBe('gone')
})

it('the screen asked for comes first, then that of the orbel', () => {
  const screens = [{ screenId: '1' }, { screenId: '2', holder: { orbelId: 'ada', name: 'Ada' } }]
  expect(chooseDesktopScreen({ screens }, '3', 'ada')).toBe('3')
  expect(chooseDesktopScreen({ screens }, null, 'ada')).toBe('2')
  expect(chooseDesktopScreen({ screens }, null, 'bo')).toBe('1')
  expect(chooseDesktopScreen({ screens: [] }, null, null)).toBeUndefined()
})

it.each([
  [65_000, '1:05'],
  [58_001, '0:59'],
  [-5, '0:00'],
])('%i ms are %s', (ms, text) => {
  expect(formatCountdown(ms)).toBe(text)
})
