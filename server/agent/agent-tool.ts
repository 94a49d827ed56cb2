import type { TurnEventFields } from '@/api/turn-events/turn-events'
import type { ToolOutcome } from '@/engine/turn/turn-host'
import type { JsonObject } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import type { BackgroundTask, Chat } from '../chats/record'
import type { Turn } from './turn'

export interface ToolContext {
  account: Account
  chat: Chat
  /** The reply that the tool was called in; background tasks have none. */
  turn?: Turn
  /** The background task that it was called in. */
  task?: BackgroundTask
  /** For what the agent does beside its answer, such as delivering a file. */
  tell(event: TurnEventFields): void
  signal: AbortSignal
}

/** `text` is what the model reads, `summary` one line for the user. */
export type ToolAnswer = Pick<ToolOutcome, 'text' | 'summary' | 'error' | 'endsTurn'>

/** What the agents of cloud chats have; each area of the server adds its own. */
export interface AgentKit {
  tools: AgentTool[]
  /** Whether a chat's agent may use a tool; all rules have to allow it. */
  toolRules: ((toolName: string, chat: Chat) => boolean)[]
  /** Texts for the agent's system prompt, such as the soul of the chat's orbel. */
  instructions: ((chat: Chat) => string | undefined)[]
}

/** Whether the agent of this chat may use a tool of this name. */
export const mayUse = (
  toolName: string,
  chat: Chat,
  { toolRules }: Pick<AgentKit, 'toolRules'>,
): boolean => toolRules.every((allows) => allows(toolName, chat))

export const toolsFor = (chat: Chat, kit: AgentKit): AgentTool[] =>
  kit.tools.filter(({ name }) => mayUse(name, chat, kit))

/**
 * Gets at the user's other chats, their notes, their secrets or what orbels know of them, or speaks to
 * them in their own chat: not for whoever may write.
 */
export const isPrivateTool = (toolName: string): boolean =>
  /^(?:(?:chats|vault|memory|reminder)\.|secret\.import$)/.test(toolName)

/** Something an agent can do, usually that of a cloud chat. An error it throws is told to the model. */
export interface AgentTool<Context = ToolContext> {
  name: string
  description: string
  /** JSON schema of an object. */
  parameters: JsonObject
  /** One line for the user from the start on; without one they read the tool's name. */
  announce?(args: JsonObject): string | undefined
  run(args: JsonObject, context: Context): ToolAnswer | Promise<ToolAnswer>
}

/** The schema of a tool's parameters; all of them are required unless some are named. */
export const parameterSchema = (
  properties: JsonObject,
  required = Object.keys(properties),
): JsonObject => ({
  type: 'object',
  properties,
  required,
})
