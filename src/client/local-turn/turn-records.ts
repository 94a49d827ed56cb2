import type { ModelToolCall } from '@/engine/turn/tool-call-chunks'
import type { ModelMessage } from '@/foundation/models/model-messages'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { LocalTurnToken } from '../turns/turn-registry'

/** A tool call that the model made through the chat-completions interface. */
export interface NativeToolCall {
  id: string
  name: string
  /** JSON text, when the model kept to it. */
  arguments: string
}

/** A message between the app and the model; the last two kinds exist only within a turn. */
export type TurnMessage =
  | ModelMessage
  | { role: 'system'; content: string }
  | { role: 'assistant'; content: string; tool_calls: ModelToolCall[] }
  | { role: 'tool'; tool_call_id: string; name: string; content: string }

export interface ModelTool {
  type: 'function'
  function: { name: string; description?: string; parameters: object }
}

/** A local turn, ready to run. */
export interface LocalTurn {
  token: LocalTurnToken
  /** The row that the turn writes. */
  reply: ChatMessage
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
