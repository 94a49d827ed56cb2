import { errorText } from '@/foundation/async/error-text'
import { isNetworkErrorText } from '@/foundation/network/network-errors'
import type { SyncStep } from './plan'

/** Hardly a note is longer: those cost next to nothing, and are tried again by every cycle. */
const CHEAP_BYTES = 64 * 1024
const FIRST_PAUSE_MS = 15_000
const LONGEST_PAUSE_MS = 30 * 60_000
/** A line that broke can be good again at any moment. */
const LONGEST_PAUSE_OF_LINE_MS = 30_000
/** How the encrypted sync says it. */
const BROKEN_SOCKET = /\bWebSocket error|\bWS close 1006\b/

interface VainTransfer {
  content: string
  error: unknown
  at: number
  pauseMs: number
}

/**
 * Large contents that could not be stored where they went. The reason may last, as on a full device,
 * and each try has them travel whole: so there is more and more time between two.
 */
export class VainTransfers {
  private readonly byPath = new Map<string, VainTransfer>()

  add(step: SyncStep, error: unknown, now: number): void {
    const content = costlyContentOf(step)
    if (!content) return
    const last = this.lastOf(step)
    const reason = errorText(error)
    const isByLine = isNetworkErrorText(reason) || BROKEN_SOCKET.test(reason)
    const longestMs = isByLine ? LONGEST_PAUSE_OF_LINE_MS : LONGEST_PAUSE_MS
    const pauseMs = last ? Math.min(last.pauseMs * 2, longestMs) : FIRST_PAUSE_MS
    this.byPath.set(step.path, { content, error, at: now, pauseMs })
  }

  /** The last failure, as long as the next try has to wait. */
  pausing(step: SyncStep, now: number): VainTransfer | undefined {
    const last = this.lastOf(step)
    // A clock that was set back must not keep anybody waiting.
    return last && now >= last.at && now < last.at + last.pauseMs ? last : undefined
  }

  /** The user asks for another try, or may have made room. */
  forget(): void {
    this.byPath.clear()
  }

  private lastOf(step: SyncStep): VainTransfer | undefined {
    const last = this.byPath.get(step.path)
    return last && last.content === costlyContentOf(step) ? last : undefined
  }
}

function costlyContentOf(step: SyncStep): string | undefined {
  if (step.kind === 'download' && (step.size ?? 0) > CHEAP_BYTES) return step.versionId
  if (step.kind === 'upload' && (step.local?.size ?? 0) > CHEAP_BYTES) return step.local?.hash
  return undefined
}
