import { AsyncLocalStorage } from 'node:async_hooks'
import { ApiError } from '../api-error'

const WRITE_DELAY_MS = 100
const RETRY_DELAY_MS = 2_000

/** Something that changed in memory. */
export interface Writer {
  /** For the console, when it can't be written. */
  readonly name: string
  write(): void
}

/**
 * Brings to the disk what changed in memory: before the request is answered that changed it, so
 * that nothing is confirmed that could still be lost, and for all other work a moment later, so
 * that many changes cost one write. What can't be written holds up nothing else and is tried again.
 */
export class PendingWrites {
  private readonly waiting = new Set<Writer>()
  private readonly changedBy = new AsyncLocalStorage<Set<Writer>>()
  private timer: NodeJS.Timeout | undefined
  private isClosed = false

  add(writer: Writer): void {
    if (this.isClosed) return
    this.waiting.add(writer)
    this.changedBy.getStore()?.add(writer)
    this.timer ??= setTimeout(() => this.flush(), WRITE_DELAY_MS).unref()
  }

  drop(writer: Writer): void {
    this.waiting.delete(writer)
  }

  /** Runs a request to its end, and fails when something that it changed can't be written. */
  async during<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    const changed = new Set<Writer>()
    const answer = await this.changedBy.run(changed, request)
    this.writeNow(...changed)
    return answer
  }

  /** Fails when something of it can't be written. */
  writeNow(...writers: Writer[]): void {
    try {
      this.write(writers.filter((writer) => this.waiting.has(writer)))
    } catch {
      throw new ApiError(503, 'The server could not save that; its console says why.', 'NOT_SAVED')
    }
  }

  flush(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    try {
      this.write([...this.waiting])
    } catch {
      this.timer = setTimeout(() => this.flush(), RETRY_DELAY_MS).unref()
    }
  }

  /** Writes what changed; later changes are lost, such as those of a reply that still runs. */
  close(): void {
    this.flush()
    clearTimeout(this.timer)
    this.waiting.clear()
    this.isClosed = true
  }

  private write(writers: Writer[]): void {
    const failures = writers.flatMap((writer) => {
      try {
        writer.write()
        this.waiting.delete(writer)
        return []
      } catch (error) {
        console.error(`${writer.name} could not be written: ${(error as Error).message}`)
        return [error]
      }
    })
    if (failures.length > 0) throw failures[0]
  }
}
