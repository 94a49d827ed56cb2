import { cancelCloudTurn } from '@/api/chat/cloud-turns'
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession, CloudTurnRef } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { isConnectionFailure } from '../cloud-chat/remote-chat'
import type { RunningTurns } from '../turns/running-turns'

/** The last one serves every later attempt. */
const RETRY_DELAYS_MS = [2000, 5000, 10_000, 30_000]

/** Tries until the server has answered. `onUnheard` is called when it can't be reached at first. */
async function stopTurn(auth: CloudAuth, turnId: string, onUnheard = () => {}): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      await cancelCloudTurn(auth, turnId)
      return
    } catch (error) {
      console.warn('[CloudChat] cancel failed:', error)
      if (!isConnectionFailure(error)) return
    }
    if (attempt === 0) onUnheard()
    const delay = RETRY_DELAYS_MS[Math.min(attempt, RETRY_DELAYS_MS.length - 1)]
    await new Promise((resolve) => setTimeout(resolve, delay))
  }
}

interface TurnStopParts {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  sync: Pick<ChatSync, 'refresh'>
}

/**
 * Tells the server which cloud turns the user has stopped. Until it hears of that, they run on and
 * cost credits; so the chat's record keeps it, also over a restart of the app.
 */
export class TurnStops {
  /** For each turn, when the user need wait no longer. */
  private readonly stops = new Map<string, Promise<void>>()

  constructor(private readonly parts: TurnStopParts) {
    parts.chats.onChange(({ chat }) => this.follow(chat))
  }

  /** Ends when the server has answered, or could not be reached for now. */
  async stop(chat: ChatSession, turn: CloudTurnRef): Promise<void> {
    this.parts.turns.leaveCloud(chat.id)
    this.parts.chats.change(chat, { activeCloudTurn: { ...turn, isStopped: true } })
    void this.parts.chats.whenSaved()
    await this.stops.get(turn.turnId)
  }

  private follow(chat: ChatSession): void {
    const { activeCloudTurn: turn } = chat
    const auth = this.parts.account.cloudAuth()
    if (!auth || !turn?.isStopped || this.stops.has(turn.turnId)) return
    const { turns, sync } = this.parts
    const { turnId, assistantMessageId: messageId, streamId } = turn
    let isTold = false
    const tell = (type: 'done' | 'stopped') => {
      if (!isTold && !turns.isRunning(chat.id)) {
        turns.tellSettled(chat, type, { messageId, streamId })
      }
      isTold = true
    }
    const stop = new Promise<void>((resolve) => {
      const onUnheard = () => {
        tell('stopped')
        resolve()
      }
      void stopTurn(auth, turnId, onUnheard)
        .then(() => sync.refresh(chat.id))
        .then(() => {
          this.stops.delete(turnId)
          tell('done')
          resolve()
        })
    })
    this.stops.set(turnId, stop)
  }
}
