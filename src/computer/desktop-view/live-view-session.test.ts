import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DesktopLiveViewError } from './desktop-api'
import { createLiveViewSession } from './live-view-session'

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.clearAllMocks()
})

function watch({ isCompact = true, element = null as HTMLElement | null } = {}) {
  const open = new Set<string>()
  let count = 0
  const api = {
    open: vi.fn(async () => {
      const viewId = `view${++count}`
      open.add(viewId)
      return { viewId, heartbeatMs: 5000 } as never
    }),
    heartbeat: vi.fn(async () => ({})),
    close: vi.fn(async (viewId: string) => void open.delete(viewId)),
  }
  const session = createLiveViewSession({
    api,
    isCompact,
    startsInControl: false,
    getElement: () => element,
  })
  return { api, open, session }
}

it.each([
  ['before it has opened', false, (stop: () => void) => stop()],
  ['while it is watched', true, (stop: () => void) => stop()],
  ['with its page', true, () => window.dispatchEvent(new Event('pagehide'))],
])('leaves no view open that ends %s', async (_when, isOpen, end) => {
  const { api, open, session } = watch()
  const stop = session.start()
  if (isOpen) await vi.advanceTimersByTimeAsync(10)
  end(stop)
  await vi.advanceTimersByTimeAsync(10)
  expect(api.open).toHaveBeenCalledOnce()
  expect([...open]).toEqual([])
  stop()
})

it('opens a view anew that the server has forgotten, and none that it has ended', async () => {
  const { api, session } = watch()
  const stop = session.start()
  api.heartbeat.mockRejectedValueOnce(new DesktopLiveViewError('unknown', 404))
  await vi.advanceTimersByTimeAsync(5010)
  expect(api.open).toHaveBeenCalledTimes(2)
  // A lost heartbeat ends nothing.
  api.heartbeat.mockRejectedValueOnce(new DesktopLiveViewError('No connection', 0))
  await vi.advanceTimersByTimeAsync(5000)
  expect(session.store.get()).toMatchObject({ stream: { lastError: 'No connection' } })

  api.heartbeat.mockRejectedValueOnce(new DesktopLiveViewError('Watched for too long', 410))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(session.store.get()).toMatchObject({ phase: 'error', detail: 'Watched for too long' })
  expect(api.open).toHaveBeenCalledTimes(2)
  expect(api.heartbeat).toHaveBeenCalledTimes(3)
  stop()
})

it('says why the picture cannot be shown for as long as that is so', async () => {
  const { api, session } = watch({ element: {} as HTMLElement })
  api.open.mockResolvedValueOnce({ viewId: 'v', media: { provider: 'unknown' } } as never)
  const stop = session.start()
  await vi.advanceTimersByTimeAsync(10)
  const { phase, detail } = session.store.get()
  expect([phase, detail]).toEqual(['error', expect.stringMatching(/./)])
  await vi.advanceTimersByTimeAsync(40_000)
  expect(session.store.get()).toMatchObject({ phase, detail })
  stop()
})

class Line {
  static readonly OPEN = 1
  static readonly send = vi.fn()
  static readonly close = vi.fn()
  readonly readyState = Line.OPEN
  readonly send = Line.send
  readonly close = Line.close
}

it('carries input only while the user has control, and lets go of the line at the end', async () => {
  vi.stubGlobal('WebSocket', Line)
  const { api, session } = watch({ isCompact: false })
  api.open.mockResolvedValue({ viewId: 'v', input: { url: 'wss://input' } } as never)
  const stop = session.start()
  await vi.advanceTimersByTimeAsync(10)
  const words = { t: 'text', text: 'yes' } as const
  session.send(words)
  expect(Line.send).not.toHaveBeenCalled()
  session.store.set({ hasControl: true })
  session.send(words)
  expect(Line.send).toHaveBeenCalledExactlyOnceWith(JSON.stringify(words))
  stop()
  expect(Line.close).toHaveBeenCalledOnce()
})
