import type { JsonObject } from '@/foundation/json-values'
import type { Account } from '../account/accounts'
import type { Chat, StoredMessage } from '../chats/chat-record'

export interface ToolContext {
  account: Account
  /** Only in cloud chats: the chat and the reply that called the tool. */
  chat?: Chat
  reply?: StoredMessage
  signal?: AbortSignal
}

export interface ToolAnswer {
  /** What the model reads. */
  text: string
  /** One line for the user. */
  summary?: string
}

/** Something the agent of a cloud chat can do. An error it throws is told to the model. */
export interface AgentTool {
  name: string
  description: string
  /** JSON schema of an object. */
  parameters: JsonObject
  run(args: JsonObject, context: ToolContext): ToolAnswer | Promise<ToolAnswer>
}
