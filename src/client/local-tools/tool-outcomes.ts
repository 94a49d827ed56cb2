import type { ToolExecution } from '@/foundation/records/chat-records'

/** What a tool call came to; the round gives it its id. */
export type ToolOutcome = Omit<ToolExecution, 'id'>

export const failedTool = (toolName: string, error: string, summary?: string): ToolOutcome => ({
  toolName,
  status: 'error',
  ...(summary && { summary }),
  error,
})
