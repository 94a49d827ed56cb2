import { classifyModelError } from '@/api/model-errors/model-error-kinds'
import type { EngineHostAction } from '@/api/turn-events/turn-host-actions'
import { closeThinkingBeforeNotice } from '@/engine/reply/cut-off-notice'
import {
  dropPreparingToolExecutions,
  upsertToolExecution,
} from '@/engine/reply/tool-execution-list'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'

type ChunkAction = Extract<EngineHostAction, { action: 'ui-assistant-chunk' }>

/** What one event of a turn changes in the reply that it is about. */
export function changeReply(reply: ChatMessage, action: EngineHostAction): void {
  const tools = reply.toolExecutions ?? []
  switch (action.action) {
    case 'ui-delta':
      reply.content += action.delta
      if (action.toolExecutions) reply.toolExecutions = action.toolExecutions
      break
    case 'ui-content-snapshot':
      reply.content = action.content
      break
    case 'ui-response-started':
      dropPreparingTools(reply)
      break
    case 'ui-tool-input':
      reply.toolExecutions = upsertToolExecution(tools, 'tool-input', action.tool)
      break
    case 'ui-tool-start':
      reply.toolExecutions = [...tools.filter(({ status }) => status !== 'running'), action.tool]
      break
    case 'ui-tool-complete': {
      const { id, toolName } = action.tool
      const others = tools.filter((tool) => tool.id !== id && tool.toolName !== toolName)
      reply.toolExecutions = [...others, action.tool]
      break
    }
    case 'turn-done':
      dropPreparingTools(reply)
      reply.content = closeThinkingBeforeNotice(reply.content)
      reply.turnOutcome = action.turnOutcome
      reply.finishTime = action.finishTime || new Date().toISOString()
      reply.consumedCredits = action.consumedCredits ?? reply.consumedCredits
      reply.modelId = action.modelId || reply.modelId
      break
    case 'turn-error':
      dropPreparingTools(reply)
      reply.turnOutcome = 'error'
      reply.finishTime = new Date().toISOString()
      reply.streamError = action.error
      reply.streamErrorCode = errorKindOf(action)
  }
}

export const errorKindOf = ({ error, code }: { error: string; code?: string }) =>
  classifyModelError(error, undefined, { errorCode: code })

function dropPreparingTools(reply: ChatMessage): void {
  if (reply.toolExecutions) {
    reply.toolExecutions = dropPreparingToolExecutions(reply.toolExecutions)
  }
}

/** The server ended one message of a reply and goes on in the next, as people do when they chat. */
export function beginNextMessage(session: ChatSession, chunk: ChunkAction): void {
  const { messages, activeCloudTurn } = session
  const now = new Date().toISOString()
  const previousIndex = messages.findLastIndex(({ id }) => id === chunk.previousMessageId)
  const previous = messages[previousIndex]
  const logicalTurnId =
    previous?.logicalTurnId ||
    activeCloudTurn?.streamId ||
    activeCloudTurn?.turnId ||
    chunk.turnId ||
    undefined

  if (previous?.role === 'assistant') {
    dropPreparingTools(previous)
    previous.content = chunk.sealedContent || previous.content
    previous.turnOutcome = 'complete'
    previous.finishTime ??= now
    previous.logicalTurnId = logicalTurnId
    previous.chunkIndex = chunk.chunkIndex > 0 ? chunk.chunkIndex - 1 : (previous.chunkIndex ?? 0)
  }
  if (!messages.some(({ id }) => id === chunk.messageId)) {
    const next: ChatMessage = {
      id: chunk.messageId,
      role: 'assistant',
      content: '',
      createdAt: now,
      logicalTurnId,
      chunkIndex: chunk.chunkIndex,
      ...(previous?.replyToMessageIds?.length && {
        replyToMessageIds: [...previous.replyToMessageIds],
      }),
    }
    messages.splice(previous ? previousIndex + 1 : messages.length, 0, next)
  }
  if (activeCloudTurn) activeCloudTurn.assistantMessageId = chunk.messageId
}
