import { type CloudTurnEvent, streamCloudTurnEvents } from '@/api/turn-events/turn-event-stream'
import { normalizeEngineTurnEvent } from '@/api/turn-events/turn-events'
import { errorText } from '@/foundation/async/error-text'
import type { MobileClient } from '../mobile-client'

/** The last one serves every later attempt. */
const CLOUD_STREAM_RETRY_DELAYS_MS = [2000, 5000, 10_000, 30_000]

/**
 * A phone that changes its network leaves streams behind that neither bring anything nor end. The
 * wait doubles while the server has no news either, as during a long search.
 */
const FIRST_SILENCE_MS = 20_000
const LONGEST_SILENCE_MS = 5 * 60_000

/** So long may polls miss the turn on the server while its stream is open. */
const STREAM_GONE_GRACE_MS = 8000

export interface CloudTurnStreamMembers {
  /** Follows a turn's events after the given one, in place of the chat's open stream. */
  _subscribeCloudTurn(
    sessionId: string,
    turnId: string,
    streamId: string,
    assistantMessageId: string,
    afterSeq: number,
  ): void
  _stopCloudTurnSubscription(sessionId: string): void
  /** Asks the server how the turn stands, again and again until it answers. */
  _recoverCloudTurnStream(sessionId: string, turnId: string, attempt?: number): Promise<void>
  /** Compares the followed turn with the one that a poll found on the server. */
  _reconcileCloudTurnStream(sessionId: string, runningTurnId: string | undefined): void
  /** Tells the screens of a turn whose last event never arrived. */
  _emitCloudTurnSettled(
    sessionId: string,
    type: 'done' | 'stopped',
    ids?: { messageId?: string; streamId?: string },
  ): void
}

export function cloudTurnStreamMembers(
  client: Pick<
    MobileClient,
    | '_activeTurnSessionIds'
    | '_applyCloudTurnEvent'
    | '_cloudTurnGoneAt'
    | '_cloudTurnRecoverTimers'
    | '_cloudTurnUnsubscribers'
    | '_emitChatStream'
    | '_enterCloudTurn'
    | '_getCloudAuth'
    | '_handleCloudArtifactEvent'
    | '_persistSessions'
    | '_refreshCloudSession'
    | '_sessions'
  >,
): CloudTurnStreamMembers {
  /** Turns whose last stream broke before it brought anything. */
  const silentTurns = new Set<string>()

  /** How long the streams of a turn may bring nothing now. */
  const patience = new Map<string, number>()

  const isFollowed = (sessionId: string, turnId: string) =>
    client._activeTurnSessionIds.has(sessionId) &&
    client._sessions.get(sessionId)?.activeCloudTurn?.turnId === turnId

  function stop(sessionId: string): void {
    client._cloudTurnUnsubscribers.get(sessionId)?.()
    client._cloudTurnUnsubscribers.delete(sessionId)
    clearTimeout(client._cloudTurnRecoverTimers.get(sessionId))
    client._cloudTurnRecoverTimers.delete(sessionId)
    client._cloudTurnGoneAt.delete(sessionId)
  }

  function receive(sessionId: string, raw: CloudTurnEvent): void {
    const event = normalizeEngineTurnEvent(raw)
    if (!event) return
    const told = client._applyCloudTurnEvent(sessionId, event)
    if (told) client._emitChatStream(told)
    void client._handleCloudArtifactEvent(sessionId, event)
  }

  async function recover(sessionId: string, turnId: string, attempt = 0): Promise<void> {
    if (!isFollowed(sessionId, turnId)) return
    const outcome = await client._refreshCloudSession(sessionId)
    if (outcome === 'ok' || outcome === 'gone' || !isFollowed(sessionId, turnId)) return
    recoverLater(sessionId, turnId, attempt)
  }

  function recoverLater(sessionId: string, turnId: string, attempt: number): void {
    clearTimeout(client._cloudTurnRecoverTimers.get(sessionId))
    const delays = CLOUD_STREAM_RETRY_DELAYS_MS
    const timer = setTimeout(
      () => {
        client._cloudTurnRecoverTimers.delete(sessionId)
        void recover(sessionId, turnId, attempt + 1)
      },
      delays[Math.min(attempt, delays.length - 1)],
    )
    client._cloudTurnRecoverTimers.set(sessionId, timer)
  }

  function awaitEvent(sessionId: string, turnId: string): void {
    const wait = patience.get(turnId) ?? FIRST_SILENCE_MS
    clearTimeout(client._cloudTurnRecoverTimers.get(sessionId))
    const timer = setTimeout(() => {
      patience.set(turnId, Math.min(wait * 2, LONGEST_SILENCE_MS))
      void recover(sessionId, turnId)
    }, wait)
    client._cloudTurnRecoverTimers.set(sessionId, timer)
  }

  return {
    _subscribeCloudTurn(sessionId, turnId, streamId, assistantMessageId, afterSeq) {
      const auth = client._getCloudAuth()
      const session = client._sessions.get(sessionId)
      if (!auth || !session) return
      stop(sessionId)
      session.activeCloudTurn = { turnId, streamId, assistantMessageId, lastSeq: afterSeq }
      client._enterCloudTurn(sessionId)
      client._persistSessions()

      const onEvent = (event: CloudTurnEvent) => {
        silentTurns.delete(turnId)
        patience.delete(turnId)
        awaitEvent(sessionId, turnId)
        receive(sessionId, event)
      }
      const onError = (error: unknown) => {
        console.warn('[CloudChat] SSE error:', errorText(error))
        clearTimeout(client._cloudTurnRecoverTimers.get(sessionId))
        // Where only streams fail, every refresh would at once open the next one.
        if (silentTurns.has(turnId)) recoverLater(sessionId, turnId, 0)
        else void recover(sessionId, turnId)
        silentTurns.add(turnId)
      }
      client._cloudTurnUnsubscribers.set(
        sessionId,
        streamCloudTurnEvents(auth, turnId, afterSeq, onEvent, onError),
      )
      awaitEvent(sessionId, turnId)
    },

    _stopCloudTurnSubscription: stop,
    _recoverCloudTurnStream: recover,

    _reconcileCloudTurnStream(sessionId, runningTurnId) {
      const turnId = client._sessions.get(sessionId)?.activeCloudTurn?.turnId
      if (!turnId || !isFollowed(sessionId, turnId) || turnId === runningTurnId) {
        client._cloudTurnGoneAt.delete(sessionId)
        return
      }
      const gone = client._cloudTurnGoneAt.get(sessionId)
      const isKnown = gone?.turnId === turnId
      if (isKnown && Date.now() - gone.at < STREAM_GONE_GRACE_MS) return
      client._cloudTurnGoneAt.set(sessionId, { turnId, at: Date.now() })
      if (!isKnown) return
      console.warn('[CloudChat] turn ended on server but stream is still open; refreshing:', turnId)
      void recover(sessionId, turnId)
    },

    _emitCloudTurnSettled(sessionId, type, ids = {}) {
      const reply = client._sessions
        .get(sessionId)
        ?.messages.findLast(({ role }) => role === 'assistant')
      const messageId = ids.messageId || reply?.id
      if (!client._sessions.has(sessionId) || !messageId) return
      client._emitChatStream({
        type,
        sessionId,
        messageId,
        streamId: ids.streamId || messageId,
        consumedCredits: reply?.consumedCredits,
        modelId: reply?.modelId,
        finishTime: reply?.finishTime,
      })
    },
  }
}
