import type { AskUserStore } from '@/engine/ask-user-store'
import { hasCutOffNotice } from '@/engine/reply/cut-off-notice'
import { CONTINUE_TURN_USER_TEXT } from '@/engine/reply/reply-continuation'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { ChatSync } from '../cloud-chat/chat-sync'
import { CloudChatCancelledError } from '../cloud-turn/sending'
import type { TurnStops } from '../cloud-turn/turn-stops'
import type { AbortOutcome, RunningTurns } from '../turns/running-turns'
import type { SendChat, SendChatResult } from '../turns/send-chat'

interface ReplyToContinue {
  sessionId: string
  assistantMessageId: string
  reasoningEffort?: string
}

export interface TurnControlMembers {
  continueChat(reply: ReplyToContinue): Promise<SendChatResult>
  /**
   * The turn ends a little later, which the chat stream tells. With a `streamId`, only that reply is
   * stopped: it may be over by now, and the next one under way.
   */
  stopChat(input: { sessionId: string; streamId?: string; reason?: AbortOutcome }): Promise<true>
}

export function turnControlMembers({
  chats,
  details,
  turns,
  sync,
  stops,
  askUserStore,
  sendChat,
}: {
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  sync: Pick<ChatSync, 'refresh'>
  stops: Pick<TurnStops, 'stop'>
  askUserStore: AskUserStore
  sendChat: SendChat
}): TurnControlMembers {
  /** Follows the turn that the server still runs, or has a new one write on. */
  async function continueCloudChat({
    sessionId,
    assistantMessageId,
    reasoningEffort,
  }: ReplyToContinue): Promise<SendChatResult> {
    const wasStopped = turns.awaitStop(sessionId)
    await sync.refresh(sessionId)
    const isStopped = wasStopped()
    const chat = chats.require(sessionId)
    const turn = chat.activeCloudTurn
    if (isStopped) {
      if (turn) void stops.stop(chat, turn)
      throw new CloudChatCancelledError()
    }
    if (turn) {
      const { streamId, assistantMessageId } = turn
      return { streamId, session: details.of(chat), assistantMessageId }
    }
    const replies = chat.messages.filter((message) => message.role === 'assistant')
    const reply =
      replies.find((message) => message.id === assistantMessageId) ??
      replies.findLast((message) => hasCutOffNotice(message.content))
    if (!reply || !hasCutOffNotice(reply.content)) {
      throw new Error('No active cloud turn to resume.')
    }
    return sendChat({ sessionId, content: CONTINUE_TURN_USER_TEXT, reasoningEffort })
  }

  async function stopCloudChat(chat: ChatSession): Promise<void> {
    const { id, activeCloudTurn } = chat
    if (activeCloudTurn && !activeCloudTurn.isStopped) await stops.stop(chat, activeCloudTurn)
    else if (!turns.isRunning(id)) {
      turns.tellSettled(chat, 'done')
    } else if (turns.submissions.has(id)) {
      turns.stopSubmission(id)
    } else {
      turns.leaveCloud(id)
      turns.tellSettled(chat, 'stopped')
    }
  }

  return {
    async continueChat(input) {
      const { sessionId, assistantMessageId: continueAssistantMessageId } = input
      await chats.whenLoaded()
      return chats.require(sessionId).cloudChat
        ? continueCloudChat(input)
        : sendChat({ sessionId, content: '' }, { continueAssistantMessageId })
    },

    async stopChat({ sessionId, streamId, reason }) {
      if (streamId && streamId !== turns.streamOf(sessionId)) return true
      turns.stopRequests.notify(sessionId)
      const chat = chats.get(sessionId)
      if (chat?.cloudChat) {
        await stopCloudChat(chat)
        return true
      }
      askUserStore.cancelSession(sessionId)
      const turn = turns.localTurnOf(sessionId)
      if (turn) {
        turn.askedOutcome = reason ?? 'stopped'
        turn.abort.abort()
      }
      return true
    },
  }
}
