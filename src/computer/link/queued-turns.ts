import { isRefusal } from './harness-errors'
import type { HarnessCatalog, HarnessSubmitInput, HarnessSubmitResult } from './harness-records'

/** A turn that the harness could not start when it was submitted. */
interface HarnessIntent extends HarnessSubmitInput {
  intentId: string
  hostDeviceId: string
  reason?: HarnessSubmitResult['reason']
  /** The user has taken the text back into the composer. */
  held: boolean
  /** It is about to be submitted again, or is on its way. */
  isUnderWay: boolean
  /** Its turn came meanwhile. */
  wasMissed: boolean
  /** A try got no answer since the harness last said that it waits. */
  isUnsure?: true
}

interface QueueOwner {
  getCatalog: () => HarnessCatalog | null
  /** False while the link is down: a queued turn must not bring it back by itself. */
  canSubmit: () => boolean
  submit: (
    input: HarnessSubmitInput & { intentId: string },
    hostDeviceId: string,
  ) => Promise<unknown>
}

const RETRY_LATER_MS = 2000

/** Not at once, for several phones may wait for the same slot. */
const retryDelayMs = () => 50 + Math.floor(Math.random() * 250)

/** Submits queued turns again once the session, or the harness, is free: those of a session in order. */
export class QueuedTurns {
  private readonly intents = new Map<string, HarnessIntent>()

  constructor(private readonly owner: QueueOwner) {}

  /** Follows what became of a submitted turn. */
  remember(
    input: HarnessSubmitInput,
    result: HarnessSubmitResult,
    hostDeviceId: string | null,
  ): void {
    const { intentId } = result
    if (result.status !== 'pending' || !hostDeviceId) {
      this.intents.delete(intentId)
      return
    }
    const { blockedByTurnId, reason } = result
    const { isUnderWay = false, wasMissed = false, held } = this.intents.get(intentId) ?? {}
    // Written anew, it stands behind what was written meanwhile, as on the screen.
    if (held) this.intents.delete(intentId)
    this.intents.set(intentId, {
      ...input,
      intentId,
      hostDeviceId,
      blockedByTurnId,
      reason,
      held: false,
      isUnderWay,
      wasMissed,
    })
  }

  /** Which queued turn a message written now has to follow. */
  lastBefore(
    { sessionId, intentId }: Pick<HarnessSubmitInput, 'sessionId' | 'intentId'>,
    hostDeviceId: string,
  ): Readonly<HarnessIntent> | undefined {
    return [...this.intents.values()].findLast(
      (intent) =>
        intent.sessionId === sessionId &&
        intent.hostDeviceId === hostDeviceId &&
        intent.intentId !== intentId &&
        !intent.held,
    )
  }

  drop(intentId: string): void {
    this.intents.delete(intentId)
    this.maybeRetry()
  }

  /** Gives whether the harness may have it by now. */
  hold(intentId: string, held: boolean): boolean {
    const intent = this.intents.get(intentId)
    if (intent) intent.held = held
    // Those behind it need not wait for it any more.
    this.maybeRetry()
    return intent !== undefined && (intent.isUnderWay || intent.isUnsure === true)
  }

  maybeRetry(): void {
    const catalog = this.owner.getCatalog()
    if (!catalog) return
    const seen = new Set<string>()
    for (const intent of this.intents.values()) {
      if (intent.held || intent.hostDeviceId !== catalog.hostDeviceId) continue
      if (seen.has(intent.sessionId)) continue
      seen.add(intent.sessionId)
      if (!isFree(catalog, intent)) continue
      if (intent.isUnderWay) intent.wasMissed = true
      else void this.submitSoon(intent.intentId)
    }
  }

  private retryLater(): void {
    setTimeout(() => this.maybeRetry(), RETRY_LATER_MS)
  }

  private async submitSoon(intentId: string): Promise<void> {
    const queued = this.intents.get(intentId)
    if (queued) Object.assign(queued, { isUnderWay: true, wasMissed: false })
    await new Promise((resolve) => setTimeout(resolve, retryDelayMs()))
    const intent = this.intents.get(intentId)
    const session = this.owner
      .getCatalog()
      ?.sessions.find((candidate) => candidate.id === intent?.sessionId)
    if (intent && session && !intent.held && this.owner.canSubmit()) {
      const { hostDeviceId, reason, held, isUnderWay, wasMissed, isUnsure, ...input } = intent
      intent.wasMissed = false
      // An edit removes what follows, so it must name the messages that the user saw.
      const expectedRevision = input.rewindFromMessageId ? input.expectedRevision : session.revision
      try {
        await this.owner.submit({ ...input, expectedRevision }, hostDeviceId)
      } catch (error) {
        if (isRefusal(error)) {
          this.intents.delete(intentId)
          this.maybeRetry()
          return
        }
        intent.isUnsure = true
        this.retryLater()
      }
    }
    const left = this.intents.get(intentId)
    if (!left) {
      // The harness may have had it already, and then has nothing new to tell of the session.
      this.retryLater()
      return
    }
    left.isUnderWay = false
    if (left.wasMissed) this.maybeRetry()
  }
}

function isFree(catalog: HarnessCatalog, { sessionId, reason }: HarnessIntent): boolean {
  const session = catalog.sessions.find(({ id }) => id === sessionId)
  if (!session) return false
  if (reason === 'session_busy') return session.occupancy.state === 'idle'
  if (reason === 'harness_busy') return catalog.usedSlots < catalog.maxConcurrentChatTurns
  return true
}
