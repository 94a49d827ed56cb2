import { StrictMode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useAction } from './use-action'
import { useLoad } from './use-load'
import { usePolling } from './use-polling'
import { useSavedChanges } from './use-saved-changes'
import { useWhileShown } from './use-while-shown'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A task whose runs the test ends one by one. */
function controlledTask() {
  const runs: { resolve: (value: string) => void; reject: (error: Error) => void }[] = []
  const task = vi.fn(
    (_signal: AbortSignal) =>
      new Promise<string>((resolve, reject) => {
        runs.push({ resolve, reject })
      }),
  )
  return { runs, task }
}

test('loading shows the newest answer, and keeps it while reloading and after a failure', async () => {
  const { runs, task } = controlledTask()
  const { result, act } = await renderHook(() => useLoad('chats', task))
  expect(result.current).toMatchObject({ status: 'unknown', loading: true })

  await act(async () => void result.current.reload())
  expect(task.mock.calls[0]![0].aborted).toBe(true)
  await act(async () => runs[1]!.resolve('new'))
  await act(async () => runs[0]!.resolve('old'))
  expect(result.current).toMatchObject({ status: 'ready', data: 'new', loading: false })

  await act(async () => void result.current.reload())
  expect(result.current).toMatchObject({ data: 'new', loading: true })
  await act(async () => runs[2]!.reject(new Error('Offline')))
  expect(result.current).toMatchObject({ status: 'ready', data: 'new', error: 'Offline' })
})

test('a first load that fails says so, and what a change brought is not overwritten', async () => {
  const { runs, task } = controlledTask()
  const { result, act } = await renderHook(() => useLoad('chats', task))
  await act(async () => runs[0]!.reject(new Error('Offline')))
  expect(result.current).toMatchObject({ status: 'failed', error: 'Offline', loading: false })

  await act(async () => void result.current.reload())
  await act(async () => result.current.setData('renamed'))
  await act(async () => runs[1]!.resolve('as it was'))
  expect(result.current).toMatchObject({ status: 'ready', data: 'renamed', loading: false })
})

test('what could not be loaded comes when the network is back', async () => {
  const { runs, task } = controlledTask()
  const { result, act } = await renderHook(() => useLoad('chats', task))
  const online = vi.spyOn(navigator, 'onLine', 'get')
  const turn = (state: 'online' | 'offline') =>
    act(async () => {
      online.mockReturnValue(state === 'online')
      window.dispatchEvent(new Event(state))
    })
  await turn('offline')
  await act(async () => runs[0]!.reject(new Error('Offline')))
  await turn('online')
  await act(async () => runs[1]!.resolve('chats'))
  expect(result.current).toMatchObject({ data: 'chats', error: null })
  await turn('offline')
  await turn('online')
  expect(task).toHaveBeenCalledTimes(2)
})

test('a change is made to the newest data, and older answers do not undo it', async () => {
  const { runs, task } = controlledTask()
  const { result, act } = await renderHook(() => useLoad('chats', task))
  await act(async () => runs[0]!.resolve('a'))
  await act(async () => void result.current.reload())
  const { update } = result.current
  await act(async () => update((data) => `${data}b`))
  await act(async () => update((data) => `${data}c`))
  await act(async () => runs[1]!.resolve('a'))
  expect(result.current).toMatchObject({ data: 'abc', loading: false })
})

test('another key forgets what the former one brought, also after a pause', async () => {
  const { runs, task } = controlledTask()
  const { result, act, rerender } = await renderHook((key?: string | null) =>
    useLoad(key ?? null, task),
  )
  expect(result.current).toMatchObject({ status: 'unknown', loading: false })
  expect(task).not.toHaveBeenCalled()

  await rerender('account 1')
  await act(async () => runs[0]!.resolve('secrets of account 1'))
  await rerender('account 2')
  expect(result.current).toMatchObject({ status: 'unknown', data: undefined, loading: true })
  await act(async () => runs[1]!.resolve('secrets of account 2'))

  await rerender(null)
  await rerender('account 2')
  expect(result.current.data).toBeUndefined()
})

test('a change that was begun under an earlier key disturbs nothing', async () => {
  const { runs, task } = controlledTask()
  const { result, act, rerender } = await renderHook((key?: string) => useLoad(key ?? 'ada', task))
  await act(async () => runs[0]!.resolve('Ada'))
  const { setData, update, reload } = result.current
  await rerender('bo')
  await act(async () => {
    setData('Ada, renamed')
    update(() => 'Ada, renamed')
    await reload()
  })
  await act(async () => runs[1]!.resolve('Bo'))
  expect(result.current).toMatchObject({ data: 'Bo', loading: false })
  expect(task).toHaveBeenCalledTimes(2)
})

test('an action runs once at a time and tells how it ended', async () => {
  const { runs, task } = controlledTask()
  const { result, act } = await renderHook(() => useAction(task))
  const { signal } = new AbortController()

  const outcomes: boolean[] = []
  const run = () =>
    act(async () => void result.current.run(signal).then((done) => outcomes.push(done)))
  await run()
  await run()
  expect(task).toHaveBeenCalledOnce()
  expect(result.current).toMatchObject({ busy: true, done: false })

  await act(async () => runs[0]!.reject(new Error('Name taken')))
  expect(result.current).toMatchObject({ busy: false, done: false, error: 'Name taken' })
  await run()
  expect(result.current).toMatchObject({ busy: true, error: null })
  await act(async () => runs[1]!.resolve('saved'))
  expect(result.current).toMatchObject({ busy: false, done: true, error: null })
  expect(outcomes).toEqual([false, false, true])
})

test('polling waits for its own runs, rests while the page is hidden and ends with its owner', async () => {
  vi.useFakeTimers()
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false)
  const turnPage = (away: boolean) => {
    hidden.mockReturnValue(away)
    document.dispatchEvent(new Event('visibilitychange'))
  }
  const { runs, task } = controlledTask()
  const { unmount } = await renderHook(() => usePolling(task, 1000))

  await vi.advanceTimersByTimeAsync(999)
  expect(task).toHaveBeenCalledTimes(0)
  await vi.advanceTimersByTimeAsync(5000)
  expect(task).toHaveBeenCalledTimes(1)
  turnPage(false)
  expect(task).toHaveBeenCalledTimes(1)

  runs[0]!.reject(new Error('Offline'))
  await vi.advanceTimersByTimeAsync(1000)
  expect(task).toHaveBeenCalledTimes(2)

  runs[1]!.resolve('')
  turnPage(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(task).toHaveBeenCalledTimes(2)
  turnPage(false)
  expect(task).toHaveBeenCalledTimes(3)

  await unmount()
  expect(task.mock.calls[2]![0].aborted).toBe(true)
  runs[2]!.resolve('')
  await vi.advanceTimersByTimeAsync(5000)
  expect(task).toHaveBeenCalledTimes(3)
})

test('a setting shows its new value at once, is saved in its turn, and returns when refused', async () => {
  const { runs, task } = controlledTask()
  const saved: object[] = []
  const stored = { wakes: true, sleeps: true }
  const save = (changes: object) => {
    saved.push(changes)
    return task(new AbortController().signal)
  }
  const { result, act } = await renderHook(() => useSavedChanges(stored, save))
  await act(async () => void result.current.change({ wakes: false }))
  await act(async () => void result.current.change({ sleeps: false }))
  await act(async () => void result.current.change({ wakes: true }))
  expect(result.current.shown).toEqual({ wakes: true, sleeps: false })
  expect(saved).toEqual([{ wakes: false }])

  await act(async () => runs[0]!.resolve(''))
  expect(result.current.shown).toEqual({ wakes: true, sleeps: false })
  await act(async () => runs[1]!.reject(new Error('Refused')))
  expect(result.current.shown).toEqual({ wakes: true, sleeps: true })
  await act(async () => runs[2]!.resolve(''))
  expect(saved).toEqual([{ wakes: false }, { sleeps: false }, { wakes: true }])
  expect(result.current).toMatchObject({ busy: false, error: 'Refused' })

  // A switch tapped three times ends where the last tap left it, and shows nothing else meanwhile.
  for (const wakes of [false, true, false]) {
    await act(async () => void result.current.change({ wakes }))
  }
  for (const run of [3, 4]) {
    await act(async () => runs[run]!.resolve(''))
    expect(result.current.shown.wakes).toBe(false)
  }
})

test('a way onward is open only while the component is there', async () => {
  const goOn = vi.fn()
  const { result, unmount } = await renderHook(() => useWhileShown(goOn), { wrapper: StrictMode })
  result.current('home')
  await unmount()
  result.current('too late')
  expect(goOn).toHaveBeenCalledExactlyOnceWith('home')
})
