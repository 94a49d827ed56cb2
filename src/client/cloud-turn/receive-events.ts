import { toChatStreamEvent } from '@/api/turn-events/chat-stream-event'
import { type EngineTurnEvent, isTerminalEngineTurnEvent } from '@/api/turn-events/turn-events'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { CloudQuestions } from '../agents/cloud-questions'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { ChatRegistry } from '../cloud-chat/chat-registry'
import type { Vault } from '../notes/vault'
import type { RunningTurns } from '../turns/running-turns'

interface TurnEventParts {
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  questions: CloudQuestions
  registry: Pick<ChatRegistry, 'markStreamed'>
  vault: Pick<Vault, 'syncAfter'>
  /** Copies the files that a turn delivers. */
  takeFiles: (chat: ChatSession, event: EngineTurnEvent) => void
}

/** Takes each event of a running turn over into the chat's record, then tells the screens. */
export function eventReceiver(parts: TurnEventParts) {
  const { chats, details, turns, questions, registry, vault, takeFiles } = parts

  function followQuestions({ id, activeCloudTurn }: ChatSession, event: EngineTurnEvent): void {
    if (event.type === 'ask-user') {
      questions.adopt(id, event.turnId || activeCloudTurn?.turnId || '', event.request)
    } else if (event.type === 'ask-user-resolved') questions.answered(event.requestId)
  }

  function endTurn(chat: ChatSession): void {
    const activity = details.activityOf(chat.id)
    // Else the agent would still seem to write until the server is next asked what it does.
    if (activity) details.recordActivity(chat.id, { ...activity, foregroundTurn: undefined })
    turns.leaveCloud(chat.id)
    questions.turnEnded(chat.id)
    chats.change(chat, { activeCloudTurn: undefined, updatedAt: new Date().toISOString() })
    void registry.markStreamed(chat)
  }

  return (chat: ChatSession, event: EngineTurnEvent): void => {
    const told = toChatStreamEvent(event, chat.id)
    if (told) chat.messages = writeReplies(chat.messages, told)
    followQuestions(chat, event)
    const turn = chat.activeCloudTurn
    if (isTerminalEngineTurnEvent(event)) endTurn(chat)
    else if (turn) {
      if (event.type === 'assistant-chunk') turn.assistantMessageId = event.messageId
      turn.lastSeq = event.seq ?? turn.lastSeq
    }
    if (told) turns.tell(told)
    takeFiles(chat, event)
    if (event.type === 'tool-complete') vault.syncAfter([event.tool])
  }
}
