import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  flushChatOpenMetric,
  isChatOpenPending,
  markChatOpenContent,
  markChatOpenLoaded,
  markChatOpenNavigated,
  startChatOpenMetric,
} from './chat-open-metrics'
import {
  CHAT_OPEN_METRICS_KEY,
  type ChatOpenRecord,
  chatOpenStats,
  formatChatOpenSummary,
  readChatOpenMetrics,
  writeChatOpenMetrics,
} from './chat-open-records'

beforeEach(() => {
  localStorage.removeItem(CHAT_OPEN_METRICS_KEY)
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterEach(() => {
  vi.runAllTimers()
  vi.useRealTimers()
})

const FRAMES_MS = 50
const paint = () => vi.advanceTimersByTime(FRAMES_MS)
const navigate = (sessionId: string, cachedMessageCount = 0) =>
  markChatOpenNavigated(sessionId, { sessionKind: 'cloud', orbelHome: false, cachedMessageCount })

test('a chat that the device holds is recorded once it is loaded too', () => {
  startChatOpenMetric('session-list', 'a')
  navigate('a', 3)
  markChatOpenContent('b', 'content', 9)
  expect(isChatOpenPending('a')).toBe(true)
  markChatOpenContent('a', 'content', 3)
  expect(isChatOpenPending('a')).toBe(false)
  paint()
  expect(readChatOpenMetrics()).toEqual([])

  markChatOpenLoaded('a', 80.4, true)
  const [record] = readChatOpenMetrics()
  expect(record).toMatchObject({ outcome: 'content', contentSource: 'memory', loadMs: 80 })
  expect(record?.navMs).toBeGreaterThan(0)
})

test('a chat without messages is empty only once it is loaded', () => {
  startChatOpenMetric('orbel')
  navigate('a')
  markChatOpenContent('a', 'empty', 0)
  paint()
  expect(isChatOpenPending('a')).toBe(true)
  markChatOpenLoaded('a', 10, false)
  paint()
  paint()
  expect(readChatOpenMetrics()).toMatchObject([
    { outcome: 'empty', messageCount: 0, loadOk: false },
  ])
})

test('an open that ends early is abandoned, and one that never showed leaves nothing', () => {
  startChatOpenMetric('drawer', 'a')
  navigate('a')
  flushChatOpenMetric()
  paint()

  startChatOpenMetric('drawer', 'b')
  navigate('b')
  paint()
  startChatOpenMetric('drawer', 'c')
  navigate('c')
  paint()
  vi.advanceTimersByTime(20_000)
  const records = readChatOpenMetrics()
  expect(records.map(({ outcome }) => outcome)).toEqual(['abandoned', 'abandoned'])
})

const record = (fields: Partial<ChatOpenRecord>): ChatOpenRecord => ({
  schemaVersion: 1,
  openedAt: '',
  entry: 'drawer',
  sessionKind: 'cloud',
  orbelHome: false,
  navMs: 10,
  cachedMessageCount: 0,
  outcome: 'content',
  platform: 'web',
  appVersion: '1',
  ...fields,
})

test('keeps the newest 200, and says in a line what each was', () => {
  writeChatOpenMetrics(Array.from({ length: 201 }, (_, navMs) => record({ navMs })))
  expect(readChatOpenMetrics().map(({ navMs }) => navMs)).toEqual(
    Array.from({ length: 200 }, (_, index) => index + 1),
  )
  localStorage.setItem(CHAT_OPEN_METRICS_KEY, '{"a":')
  expect(readChatOpenMetrics()).toEqual([])

  const failed = { orbelHome: true, contentMs: 20, contentSource: 'network', loadMs: 30 }
  expect(
    formatChatOpenSummary(record({ ...failed, loadOk: false, messageCount: 0, outcome: 'error' })),
  ).toBe('drawer (orbel) · nav 10ms · content 20ms (network) · load 30ms failed · 0 msgs · error')
})

test('tells the usual times, over all and by group', () => {
  const records = [40, 10, 30, 20].map((navMs) => record({ navMs, orbelHome: navMs > 30 }))
  const stats = chatOpenStats(records)
  expect(stats.all).toMatchObject({ count: 4, navP50: 20, navP90: 40, loadP50: undefined })
  expect(stats.orbel).toMatchObject({ count: 1, navP50: 40 })
  expect(Object.keys(stats)).toEqual(['all', 'orbel', 'source:none', 'plain'])
})
