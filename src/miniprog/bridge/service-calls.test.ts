/*
 * Runs `forwardBridgeCall` against a scripted service and a played clock. Each test lists the
 * answers in the order they are to come, starts a call and checks its outcome together with its
 * effects on the surroundings: lists refreshed, tabs opened, lines logged, folders granted. The
 * page's `isThere` can be switched to false, to let the page go away in the middle of a call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MiniprogClientError } from '../service/client-error'
import { CallAbandoned, type CallSurroundings, forwardBridgeCall } from './service-calls'

const failure = (code: string, detail = {}, status = 400) =>
  new MiniprogClientError(code, { code, detail, status })
const offline = failure('NETWORK_ERROR', {}, 0)
const needsFolder = failure('GRANT_REQUIRED', { path: 'Journal', access: 'write' }, 403)

function openCall(...answers: (object | Error)[]) {
  const asked: [string, unknown][] = []
  const events: unknown[] = []
  const around = {
    call: vi.fn(async (method: string, params: unknown) => {
      asked.push([method, params])
      // An `Error` in the list is thrown, anything else is returned. Once the list is used up the
      // answer is NOT_FOUND, a fatal code, so a call that asks too often ends instead of being
      // retried.
      const answer = answers.shift() ?? failure('NOT_FOUND')
      if (answer instanceof Error) throw answer
      return answer
    }),
    askForFolder: vi.fn<CallSurroundings['askForFolder']>(async () => true),
    grant: vi.fn(async () => {}),
    log: vi.fn(),
    refresh: vi.fn(),
    openTab: vi.fn(),
    onOrbelRequired: vi.fn(),
    serverOutdatedText: () => 'Update the server',
  }
  const page = {
    version: '1',
    isThere: vi.fn(() => true),
    emit: (event: unknown) => events.push(event),
  }
  const run = (method = 'x', params = {}) => forwardBridgeCall(method, params, page, around)
  return { ...around, asked, events, page, run }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a call follows its task to the end', async () => {
  // The same step serves twice: an answer that carries `follow` again keeps the loop going, and
  // the one without it ends the call.
  const follow = { method: 'task.wait', params: { id: 1 }, afterMs: 1000 }
  const { run, events, asked, refresh, openTab } = openCall(
    { event: 'started', refresh: ['tasks'], follow },
    { event: 'half', follow },
    { value: 'done', refresh: ['tasks'] },
  )
  const value = run('task.run', { goal: 'g' })
  // Two follow-ups with a wait of 1000 ms before each make 2000 ms.
  await vi.advanceTimersByTimeAsync(2000)
  expect(await value).toBe('done')
  expect(events).toEqual(['started', 'half'])
  expect(asked.map(([method]) => method)).toEqual(['task.run', 'task.wait', 'task.wait'])
  // The answer in the middle names no lists, so only the first and the last one refresh.
  expect(refresh).toHaveBeenCalledTimes(2)
  expect(openTab).toHaveBeenCalledWith('tasks')
})

// The waits double from 1000 ms up to a cap of 15 s: 1 + 2 + 4 + 8 + 15 + 15 = 45 s. These six
// tries and the first call make seven calls. A fatal code ends it at the first try, after 1000 ms
// and two calls.
test.each([
  [
    'a lost connection is tried six times in 45 s',
    Array(9).fill(offline),
    45_000,
    7,
    'NETWORK_ERROR',
  ],
  ['an ended sign-in is not', [failure('AUTH_EXPIRED')], 1000, 2, 'AUTH_EXPIRED'],
])('after the first answer %s', async (_, failures, ms, calls, code) => {
  const { run, call } = openCall({ follow: { method: 'w', afterMs: 1000 } }, ...failures)
  // The handler is attached before the clock moves, so the rejection is never left unhandled.
  const outcome = run().catch((error) => error.code)
  // One millisecond early the last try must still be outstanding, which pins the waits exactly.
  await vi.advanceTimersByTimeAsync(ms - 1)
  expect(call).toHaveBeenCalledTimes(calls - 1)
  await vi.advanceTimersByTimeAsync(1)
  expect(await outcome).toBe(code)
  expect(call).toHaveBeenCalledTimes(calls)
})

test('a page that has gone is followed no further', async () => {
  const { run, call, page } = openCall({ follow: { method: 'w', afterMs: 1000 } })
  const outcome = run().catch((error) => error)
  // The first call is already on its way; the page is looked for again only after the wait, before
  // the second call goes out.
  page.isThere.mockReturnValue(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(await outcome).toBeInstanceOf(CallAbandoned)
  expect(call).toHaveBeenCalledTimes(1)

  // Here the first call itself fails after the page has gone, and the user must not see a question
  // from it.
  const late = openCall(needsFolder)
  late.page.isThere.mockReturnValue(false)
  await expect(late.run()).rejects.toBeInstanceOf(CallAbandoned)
  expect(late.askForFolder).not.toHaveBeenCalled()
})

test('a folder is asked for once, and opened only by the user', async () => {
  const allowed = openCall(needsFolder, { value: 1 })
  expect(await allowed.run()).toBe(1)
  expect(allowed.grant).toHaveBeenCalledWith('Journal', 'write')

  // After the grant the call is repeated once with asking switched off, so a second GRANT_REQUIRED
  // goes to the page as an error.
  const again = openCall(needsFolder, needsFolder)
  await expect(again.run()).rejects.toMatchObject({ code: 'GRANT_REQUIRED' })
  expect(again.askForFolder).toHaveBeenCalledTimes(1)

  const denied = openCall(needsFolder)
  denied.askForFolder.mockResolvedValue(false)
  await expect(denied.run()).rejects.toMatchObject({
    code: 'PERMISSION_DENIED',
    message: 'The user denied access to Journal/.',
  })
  expect(denied.grant).not.toHaveBeenCalled()
})

test('what fails for a reason of its own says so where the user can act', async () => {
  const job = openCall(failure('JOB_FAILED', { logs: ['line'] }))
  await expect(job.run('job.run', { name: 'week' })).rejects.toMatchObject({ code: 'JOB_FAILED' })
  // The name in the prefix comes from the parameters of the call, the lines from the detail of the
  // error.
  expect(job.log).toHaveBeenCalledWith('[jobs/week] line')
  expect(job.refresh).toHaveBeenCalledWith(['jobs'])

  const orbel = openCall(failure('ORBEL_REQUIRED'))
  await expect(orbel.run()).rejects.toMatchObject({ code: 'ORBEL_REQUIRED' })
  expect(orbel.onOrbelRequired).toHaveBeenCalled()

  // A bare 404 without a code of the service is reported as an outdated server, with the text from
  // the surroundings.
  const old = openCall(new MiniprogClientError('HTTP 404', { status: 404 }))
  await expect(old.run()).rejects.toMatchObject({
    code: 'SERVER_OUTDATED',
    message: 'Update the server',
  })
})
