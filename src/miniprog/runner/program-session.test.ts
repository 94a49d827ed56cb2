import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { QuestionQueue } from '../bridge/question-queue'
import { createMemoryCache } from '../offline/offline-cache'
import { MiniprogClientError } from '../service/client-error'
import type { MiniprogCapabilityReport } from '../service/records'
import { hasUpdate, isWorthALook, ProgramSession } from './program-session'

const offline = new MiniprogClientError('Failed to fetch', { code: 'NETWORK_ERROR', status: 0 })

/** The service as it stands now: a version of the program, and whether the user is to be asked. */
let service: {
  version: string
  /** In the user's language. */
  name?: string
  pageVersion?: string
  html?: string
  needsConfirm?: boolean
  isOffline?: boolean
  /** Larger than all else that the service gives. */
  pageTakesMs?: number
  reportTakesMs?: number
}
let store = createMemoryCache()
let requests: string[]

beforeEach(() => {
  vi.useFakeTimers()
  service = { version: '1' }
  store = createMemoryCache()
  requests = []
})
afterEach(() => vi.useRealTimers())

function openSession() {
  async function answer<Value>(what: string, value: () => Value, ms = 100): Promise<Value> {
    requests.push(what)
    const { isOffline } = service
    const given = value()
    await new Promise((resolve) => setTimeout(resolve, ms))
    if (isOffline) throw offline
    return given
  }
  const leave = vi.fn()
  const confirmHost = vi.fn(async () => {
    service.needsConfirm = false
  })
  const questions = new QuestionQueue()
  const session = new ProgramSession('units', 'web', {
    client: {
      bundle: () =>
        answer('bundle', () => ({
          manifest: {
            pkg: 'units',
            name: service.name ?? 'Units',
            version: '1',
            pages: ['a', 'b'],
            hosts: ['web'],
          },
          updatedAt: service.version,
          grants: [],
        })),
      page: (_, page) =>
        answer(
          `page ${page}`,
          () => ({
            page,
            updatedAt: service.pageVersion ?? service.version,
            html: service.html ?? `${page}${service.version} T`,
            slots: { token: 'T', env: 'E', theme: 'S' },
          }),
          service.pageTakesMs,
        ),
      capabilities: () =>
        answer(
          'capabilities',
          (): MiniprogCapabilityReport => {
            const needsConfirm = service.needsConfirm ?? false
            return { host: 'web', lastHost: 'web', needsConfirm, degraded: false, items: [] }
          },
          service.reportTakesMs,
        ),
      confirmHost,
    },
    store,
    questions,
    t: (key) => key,
    environment: () => ({ tzOffsetMinutes: 0, theme: 'dark', locale: 'en' }),
    toast: () => {},
    leave,
  })
  const state = () => session.store.get()
  return {
    session,
    questions,
    leave,
    confirmHost,
    state,
    /** What the frame shows, such as the page "a" of version 1. */
    shown: () => state().load?.source.slice(0, 2),
    async begin() {
      void session.loadBundle()
      await vi.advanceTimersByTimeAsync(500)
      session.markReady()
    },
  }
}

/** The service is away while the user goes to page "b". */
async function openLostPage() {
  await openSession().begin()
  const opened = openSession()
  await opened.begin()
  service.isOffline = true
  opened.session.navigate('b', {})
  await vi.advanceTimersByTimeAsync(500)
  return opened
}

test('a stored program is on screen before any request has been answered, and without one', async () => {
  await openSession().begin()
  requests = []
  const { session, shown, state } = openSession()
  void session.loadBundle()
  await vi.advanceTimersByTimeAsync(0)
  expect(shown()).toBe('a1')

  service.isOffline = true
  const inFlight = openSession()
  await inFlight.begin()
  expect(inFlight.shown()).toBe('a1')
  expect(inFlight.state().cachedAt).not.toBeNull()
  expect(state().error).toBeNull()
})

test('a new version waits for the user, and no old page runs for it', async () => {
  const { session, shown, state, begin } = openSession()
  await begin()
  const token = state().load?.token
  service = { version: '2' }
  void session.loadBundle({ background: true })
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), hasUpdate(state())]).toEqual(['a1', true])

  session.applyUpdate()
  expect(shown()).toBeUndefined()
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), hasUpdate(state())]).toEqual(['a2', false])
  expect(state().load?.token).not.toBe(token)
})

test("a page's own title goes with it, and the program's name follows the user's language", async () => {
  const { session, state, begin } = openSession()
  await begin()
  session.setTitle('Miles')
  session.navigate('b', {})
  expect(state().title).toBeNull()

  service.name = '单位'
  const opened = openSession()
  await opened.begin()
  expect([opened.shown(), opened.state().bundle?.manifest.name]).toEqual(['a1', '单位'])
})

test('each version asks before its page runs, if it has to', async () => {
  service.needsConfirm = true
  const { session, questions, shown, state, leave, confirmHost } = openSession()
  const question = () => questions.store.get().shown
  void session.loadBundle()
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toBeUndefined()
  questions.answer(question()!, true)
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), confirmHost.mock.calls.length]).toEqual(['a1', 1])
  session.markReady()

  service = { version: '2', needsConfirm: true }
  void session.loadBundle({ background: true })
  await vi.advanceTimersByTimeAsync(500)
  session.applyUpdate()
  await vi.advanceTimersByTimeAsync(1000)
  expect(question()).toMatchObject({ kind: 'host' })
  expect(state().load).toBeNull()
  questions.answer(question()!, false)
  await vi.advanceTimersByTimeAsync(0)
  expect(leave).toHaveBeenCalled()
})

test('the user agrees once: the next time nothing waits for the network', async () => {
  service.needsConfirm = true
  const first = openSession()
  void first.session.loadBundle()
  await vi.advanceTimersByTimeAsync(1000)
  first.questions.answer(first.questions.store.get().shown!, true)
  await vi.advanceTimersByTimeAsync(500)

  service.isOffline = true
  const second = openSession()
  void second.session.loadBundle()
  await vi.advanceTimersByTimeAsync(0)
  expect(second.shown()).toBe('a1')
})

test('an answer that the service never heard is asked for once more, over the page', async () => {
  service.needsConfirm = true
  const { session, questions, state, shown, confirmHost } = openSession()
  const answer = async () => {
    questions.answer(questions.store.get().shown!, true)
    await vi.advanceTimersByTimeAsync(1000)
    return [shown(), questions.store.get().shown, isWorthALook(state())]
  }
  const look = async () => {
    void session.loadBundle({ background: true })
    await vi.advanceTimersByTimeAsync(1000)
  }
  confirmHost.mockRejectedValueOnce(offline)
  await look()
  expect(await answer()).toEqual(['a1', null, true])
  service.isOffline = true
  await look()
  expect(isWorthALook(state())).toBe(true)
  service.isOffline = false
  await look()
  expect(questions.store.get().shown).toMatchObject({ kind: 'host' })
  expect(await answer()).toEqual(['a1', null, false])
  expect(service.needsConfirm).toBe(false)
})

test('whoever has agreed is not asked again by what the service said before it knew', async () => {
  service = { version: '1', needsConfirm: true }
  const first = openSession()
  await first.begin()
  first.session.end()
  service.reportTakesMs = 6000
  const { session, questions, shown } = openSession()
  void session.loadBundle()
  await vi.advanceTimersByTimeAsync(5000)
  questions.answer(questions.store.get().shown!, true)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([shown(), questions.store.get().shown]).toEqual(['a1', null])
})

test('a page that could not come is there after Retry, with the same name and version', async () => {
  const { session, state, shown } = await openLostPage()
  expect(state().error).toBe('miniprog.offline_first_open')
  service.isOffline = false
  void session.reload()
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), state().error]).toEqual(['b1', null])
  expect(() => session.navigate('constructor', {})).toThrow('Unknown page "constructor".')
})

test('a failure stands while the service is away, and goes by itself afterwards', async () => {
  const { session, state, shown } = await openLostPage()
  const seen: (string | null)[] = []
  const stop = session.store.subscribe(() => seen.push(state().error))
  void session.loadBundle({ background: true })
  await vi.advanceTimersByTimeAsync(500)
  service.isOffline = false
  void session.loadBundle({ background: true })
  await vi.advanceTimersByTimeAsync(500)
  stop()
  expect([...new Set(seen)]).toEqual(['miniprog.offline_first_open', null])
  expect(shown()).toBe('b1')
})

test('a page that comes slowly after a failure is not begun again by each look at the service', async () => {
  const { session, shown } = await openLostPage()
  service = { version: '1', pageTakesMs: 25_000 }
  for (let look = 0; look < 3; look++) {
    void session.loadBundle({ background: true })
    await vi.advanceTimersByTimeAsync(10_000)
  }
  expect(shown()).toBe('b1')
})

test('a page that never says that it is ready is left to its user too', async () => {
  const { session, shown, state } = openSession()
  void session.loadBundle()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(state().load?.isSlow).toBe(true)
  service = { version: '2' }
  void session.loadBundle({ background: true })
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), hasUpdate(state())]).toEqual(['a1', true])
})

test('a program that changes all the time is followed once, and then the user decides', async () => {
  const { session, state, shown } = openSession()
  service.pageVersion = 'another'
  void session.loadBundle()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(state()).toMatchObject({ load: null, error: 'miniprog.keeps_changing' })
  expect(requests.filter((request) => request === 'page a')).toHaveLength(2)
  service.pageVersion = undefined
  void session.reload()
  await vi.advanceTimersByTimeAsync(500)
  expect([shown(), state().error]).toEqual(['a1', null])
})

test('a page that begins anew asks for nothing more, and a slow one says so', async () => {
  const { session, questions, state, begin } = openSession()
  await begin()
  const asked = session.ask({ kind: 'confirm', text: 'Sure?' })
  void session.loadBundle({ force: true })
  await vi.advanceTimersByTimeAsync(500)
  expect(await asked).toBeUndefined()
  expect(questions.store.get().shown).toBeNull()
  await vi.advanceTimersByTimeAsync(15_000)
  expect(state().load).toMatchObject({ isReady: false, isSlow: true })
  session.markReady()
  expect(state().load).toMatchObject({ isReady: true, isSlow: false })
  session.end()
  expect(vi.getTimerCount()).toBe(0)
})
