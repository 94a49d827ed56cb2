import type { JsonObject } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import type { Chat } from '../chats/chat-record'
import type { ServerCore } from '../core/server-core'
import type { AgentVoice } from './agent-voice'
import type { Turn } from './turn'

export interface ToolContext {
  account: Account
  chat: Chat
  /** The reply that the tool was called in; background tasks have none. */
  turn?: Turn
  voice: AgentVoice
  signal: AbortSignal
}

export interface ToolAnswer {
  /** What the model reads. */
  text: string
  /** One line for the user. */
  summary?: string
}

/** The tools that the agent of this chat may use. */
export function toolsFor(
  chat: Chat,
  { tools, toolRules }: Pick<ServerCore, 'tools' | 'toolRules'>,
): AgentTool[] {
  return tools.filter(({ name }) => toolRules.every((allows) => allows(name, chat)))
}

/** Something the agent of a cloud chat can do. An error it throws is told to the model. */
export interface AgentTool {
  name: string
  description: string
  /** JSON schema of an object. */
  parameters: JsonObject
  /** One line for the user from the start on; without one they read the tool's name. */
  announce?(args: JsonObject): string | undefined
  run(args: JsonObject, context: ToolContext): ToolAnswer | Promise<ToolAnswer>
}
