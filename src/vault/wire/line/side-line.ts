import { SilentServerError } from '../heard-of'
import type { Answer, Question, Task } from './side-thread'
import type { ControlAnswer, ShortAnswer, SyncLine } from './sync-line'

interface Asker {
  resolve(result: unknown): void
  reject(error: unknown): void
}

/**
 * A line in a thread of its own. Each request and each frame takes a good part of a millisecond: a
 * thousand notes would hold up whoever scrolls meanwhile.
 */
export function openSideLine(): SyncLine {
  const askers = new Map<number, Asker>()
  let thread: Promise<Worker> | undefined
  let count = 0
  let answers = 0

  async function startThread(): Promise<Worker> {
    const { default: SideThread } = await import('./side-thread?worker&inline')
    const started = new SideThread()
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      answers += 1
      const asker = askers.get(data.id)
      askers.delete(data.id)
      if ('error' in data) asker?.reject(new Error(data.error))
      else asker?.resolve(data.result)
    }
    started.onerror = () => end(started)
    return started
  }

  /** Browsers end threads, not always with a word. The next request starts a new one. */
  function end(ended: Worker): void {
    ended.terminate()
    thread = undefined
    for (const { reject } of askers.values()) reject(new Error('The connection thread has ended'))
    askers.clear()
  }

  async function ask<Result>(task: Task, signal?: AbortSignal | null): Promise<Result> {
    thread ??= startThread()
    const started = await thread.catch((error) => {
      thread = undefined
      throw error
    })
    signal?.throwIfAborted()
    count += 1
    const id = count
    const answersBefore = answers
    const tell = (question: Question) => started.postMessage(question)
    return new Promise<Result>((resolve, reject) => {
      askers.set(id, { resolve: resolve as Asker['resolve'], reject })
      signal?.addEventListener('abort', () => {
        if (askers.delete(id)) tell({ id, task: 'give up' })
        reject(signal.reason)
        const isSilent = signal.reason instanceof SilentServerError && answers === answersBefore
        if (isSilent) end(started)
      })
      tell({ id, ...task })
    })
  }

  return {
    send(request, signal) {
      // The thread has no address of its own that the rest could be taken from.
      const url = new URL(request.url, location.href).href
      return ask<ShortAnswer>({ task: 'send', request: { ...request, url } }, signal)
    },
    exchange: (request, signal) => ask<ControlAnswer>({ task: 'exchange', request }, signal),
  }
}
