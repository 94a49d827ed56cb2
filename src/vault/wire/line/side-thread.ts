import { errorText } from '@/foundation/async/error-text'
import {
  type ControlAnswer,
  type ControlRequest,
  openSyncLine,
  type ShortAnswer,
  type ShortRequest,
  sendBy,
} from './sync-line'

export type Task =
  { task: 'send'; request: ShortRequest } | { task: 'exchange'; request: ControlRequest }

export type Question = { id: number } & (Task | { task: 'give up' })

export type Answer = { id: number } & ({ result: ShortAnswer | ControlAnswer } | { error: string })

const line = openSyncLine(sendBy(fetch), crypto)
const running = new Map<number, AbortController>()

self.onmessage = async ({ data }: MessageEvent<Question>) => {
  const { id } = data
  if (data.task === 'give up') {
    running.get(id)?.abort()
    return
  }
  const abort = new AbortController()
  running.set(id, abort)
  const answer: Answer = await carryOut(data, abort.signal).then(
    (result) => ({ id, result }),
    (error) => ({ id, error: errorText(error) }),
  )
  running.delete(id)
  postMessage(answer)
}

function carryOut(task: Task, signal: AbortSignal): Promise<ShortAnswer | ControlAnswer> {
  return task.task === 'send'
    ? line.send(task.request, signal)
    : line.exchange(task.request, signal)
}
