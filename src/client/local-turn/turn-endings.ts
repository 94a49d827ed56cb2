import { classifyModelError, isFirstUserTurn } from '@/api/model-errors/model-error-kinds'
import { turnFailureMessage } from '@/api/model-errors/model-error-messages'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import { timeInChat } from '../chats/own-messages'
import { ModelCallError } from '../model-call/model-call-error'
import type { LocalParts } from './local-parts'
import type { LocalTurn } from './turn-records'

/** The last words of a local turn. A turn that was cut off from outside has had them already. */
export function turnEndings({ chats, turns }: Pick<LocalParts, 'chats' | 'turns'>) {
  /** When the reply ended, and that nothing of it runs on. */
  function settle({ token, reply }: LocalTurn) {
    const chat = chats.get(token.sessionId)
    const finishTime = chat ? timeInChat(chat) : new Date().toISOString()
    // Lists read a chat's last words again only when the chat has changed.
    if (chat) chat.updatedAt = finishTime
    const tools = reply.now.toolExecutions
    return { finishTime, ...(tools && { toolExecutions: endRunningTools(tools) }) }
  }

  const idsOf = ({ token, reply }: LocalTurn) => ({
    messageId: reply.id,
    streamId: token.streamId,
  })

  /** The reply exists nowhere else, and the user may close the app as soon as it is read. */
  function keep(): void {
    chats.save()
    void chats.whenSaved()
  }

  return {
    complete(turn: LocalTurn): void {
      if (turns.isOver(turn.token)) return
      const settled = settle(turn)
      const { consumedCredits, modelId = turn.wireModelId } = turn.reply.now
      const { finishTime } = settled
      turn.reply.tell(
        { type: 'done', ...idsOf(turn), consumedCredits, modelId, finishTime },
        settled,
      )
      keep()
    },

    stopped(turn: LocalTurn): void {
      if (turns.isOver(turn.token)) return
      const turnOutcome = turn.token.askedOutcome ?? 'stopped'
      turn.reply.tell({ type: 'stopped', ...idsOf(turn), turnOutcome }, settle(turn))
      keep()
    },

    failed(turn: LocalTurn, failure: unknown): void {
      if (turns.isOver(turn.token)) return
      const text = failure instanceof Error ? failure.message : 'Unknown error'
      const context = failure instanceof ModelCallError ? failure.context : {}
      const messages = chats.get(turn.token.sessionId)?.messages ?? []
      const error = turnFailureMessage(text, {
        ...context,
        isFirstUserTurn: isFirstUserTurn(messages),
      })
      const streamErrorCode = classifyModelError(error, context.httpStatus, context)
      turn.reply.tell({ type: 'error', ...idsOf(turn), error, streamErrorCode }, settle(turn))
      keep()
    },
  }
}
