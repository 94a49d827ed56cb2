import type { ToolExecution } from '@/foundation/records/chat-records'
import { asPlainObject, nonEmptyTrimmed } from '@/foundation/values/json-values'

const CHANGING_TOOLS = ['vault.write', 'vault.edit', 'vault.delete', 'vault.rename']

/** Older chats name the tools of the notes by another word. */
const currentName = (toolName: string) => toolName.replace(/^kb\./, 'vault.')

function argumentsOf({ arguments: text }: ToolExecution): Record<string, unknown> {
  try {
    return asPlainObject(JSON.parse(text ?? '')) ?? {}
  } catch {
    return {}
  }
}

function changedPath(tool: ToolExecution): string | undefined {
  const name = currentName(tool.toolName)
  if (tool.status !== 'success' || !CHANGING_TOOLS.includes(name)) return undefined
  const { path, to, newPath } = argumentsOf(tool)
  return nonEmptyTrimmed(name === 'vault.rename' ? (to ?? newPath) : path)?.replace(/^\/+/, '')
}

/** The notes that a reply wrote, moved or deleted. */
export const changedVaultPaths = (executions: ToolExecution[]): string[] => [
  ...new Set(executions.flatMap((tool) => changedPath(tool) || [])),
]
