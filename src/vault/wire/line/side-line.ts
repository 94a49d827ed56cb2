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

  async function startThread(): Promise<Worker> {
    const { default: SideThread } = await import('./side-thread?worker&inline')
    const started = new SideThread()
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      const asker = askers.get(data.id)
      askers.delete(data.id)
      if ('error' in data) asker?.reject(new Error(data.error))
      else asker?.resolve(data.result)
    }
    return started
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
    const tell = (question: Question) => started.postMessage(question)
    return new Promise<Result>((resolve, reject) => {
      askers.set(id, { resolve: resolve as Asker['resolve'], reject })
      signal?.addEventListener('abort', () => {
        if (askers.delete(id)) tell({ id, task: 'give up' })
        reject(signal.reason)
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
