import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { asPlainObject, asText, parseJson } from '@/foundation/values/json-values'

const isReadingOf = (path: string, { toolName, arguments: args = '' }: ToolExecution) =>
  toolName === 'kb.read' && asText(asPlainObject(parseJson(args))?.path) === path

function textAfter(tool: ToolExecution, path: string): string | undefined {
  if (isReadingOf(path, tool)) return tool.result
  const change = tool.structuredPaths?.find((known) => known.isVault && known.path === path)
  return change?.contentAfter
}

/**
 * The text of a note as the agent of a chat has last read or written it; undefined when it did
 * neither. The chat itself remembers it: what the agent goes by outlives the app as well.
 */
export function lastKnownText(messages: readonly ChatMessage[], path: string): string | undefined {
  return messages
    .flatMap(({ toolExecutions = [] }) => toolExecutions)
    .filter(({ status }) => status === 'success')
    .reduce<string | undefined>((known, tool) => textAfter(tool, path) ?? known, undefined)
}
