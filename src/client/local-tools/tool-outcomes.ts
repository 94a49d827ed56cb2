import type { ToolExecution } from '@/foundation/records/chat-records'

/** What a tool call came to; the round gives it its id. */
export type ToolOutcome = Omit<ToolExecution, 'id'>

export const failedTool = (toolName: string, error: string, summary?: string): ToolOutcome => ({
  toolName,
  status: 'error',
  ...(summary && { summary }),
  error,
})

/** What all file tools that went well have in common. */
export const doneWithFile = (operation: string, { isVault }: { isVault: boolean }) =>
  ({ toolName: `${isVault ? 'kb' : 'workspace'}.${operation}`, status: 'success' }) as const
