import type { FreeChatDebt } from '../chat-actions/free-chat-debt'
import type { ChatBook } from '../chats/chat-book'
import type { ChatRegistry } from '../cloud-chat/chat-registry'
import { suggestCloudChat } from '../settings/cloud-chat-hints'
import type { RunningTurns } from '../turns/running-turns'

export type BackgroundTurns = ReturnType<typeof backgroundTurns>

/** A phone may end the local replies of an app that is not on screen. */
export function backgroundTurns(
  chats: ChatBook,
  turns: RunningTurns,
  registry: ChatRegistry,
  debt: FreeChatDebt,
) {
  let lastId: string | undefined

  return {
    leave(): void {
      lastId = turns.runningChats().findLast((id) => turns.localTurnOf(id))
    },

    async comeBack(): Promise<void> {
      const turn = lastId === undefined ? undefined : turns.localTurnOf(lastId)
      lastId = undefined
      await registry.resumeTurns()
      // The user may have stopped it meanwhile, and have asked for another reply.
      if (!turn || turns.isOver(turn)) return
      const reason = 'Interrupted when app went to background.'
      // A turn without a reply by now was about to answer what waits: its message goes on waiting.
      if (turns.cutOffLocal(turn.sessionId, 'interrupted', reason)) suggestCloudChat()
      debt.answerUnheard(chats.require(turn.sessionId))
    },
  }
}
