import { writeReply } from '@/engine/reply/reply-writing'
import type { ModelTool, TurnMessage } from '@/engine/turn/turn-host'
import type {
  ChatMessage,
  ChatSession,
  ChatStreamEvent,
  ReplyEvent,
} from '@/foundation/records/chat-records'
import type { LocalTurnToken } from '../turns/running-turns'

/** The reply that a local turn writes, in the record of its chat. */
export class LocalReply {
  /** Keeps what is written on when the row has left the chat, as with an edited message. */
  private last: ChatMessage

  constructor(
    private readonly chat: ChatSession,
    reply: ChatMessage,
    private readonly tellScreens: (event: ChatStreamEvent) => void,
  ) {
    this.last = reply
  }

  get id(): string {
    return this.last.id
  }

  /** Each change makes a new message of it. */
  get now(): ChatMessage {
    this.last = this.chat.messages.findLast(({ id }) => id === this.id) ?? this.last
    return this.last
  }

  /** Writes into the record what the event says, with what only the record holds; then tells it. */
  tell(event: ReplyEvent, changes?: Partial<ChatMessage>): void {
    this.put({ ...writeReply(this.now, event), ...changes })
    this.tellScreens({ sessionId: this.chat.id, ...event })
  }

  change(changes: Partial<ChatMessage>): void {
    this.put({ ...this.now, ...changes })
  }

  private put(next: ChatMessage): void {
    const index = this.chat.messages.lastIndexOf(this.now)
    if (index >= 0) this.chat.messages = this.chat.messages.with(index, next)
    this.last = next
  }
}

/** A local turn, ready to run. */
export interface LocalTurn {
  token: LocalTurnToken
  reply: LocalReply
  /** What the user wrote; empty when the turn continues a reply or answers earlier messages. */
  requestText: string
  /** As the user chose it. */
  modelId: string
  /** As the proxy knows it. */
  wireModelId: string
  reasoningEffort?: string
  /** Grows with each round. */
  messages: TurnMessage[]
  tools: ModelTool[]
}
