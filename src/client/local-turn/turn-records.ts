import type { ModelTool, TurnMessage } from '@/engine/turn/turn-host'
import type { LocalTurnToken } from '../turns/running-turns'
import type { LocalReply } from './local-reply'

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
