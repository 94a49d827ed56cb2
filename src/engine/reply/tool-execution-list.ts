import type { ToolExecution } from '@/foundation/records/chat-records'

/** The tool in the place of the entry with its id, else at the end. Every run that was shown stays. */
export function upsertToolExecution(
  list: readonly ToolExecution[],
  kind: 'tool-input' | 'tool-start' | 'tool-complete',
  tool: ToolExecution,
): ToolExecution[] {
  const tools = list.filter(({ id, preparing }) => {
    // Both stand for calls that had no ids of their own yet.
    const isNowStarted = kind === 'tool-start' && preparing && id.startsWith('pending-')
    const isNowRun = kind !== 'tool-input' && id.startsWith('live-')
    return !isNowStarted && !isNowRun
  })
  const index = tools.findIndex((entry) => entry.id === tool.id)
  const current = tools[index]
  if (!current) return [...tools, tool]
  // Late news of its input must not turn a running tool back into a preview.
  return kind === 'tool-input' && !current.preparing ? tools : tools.with(index, tool)
}

/** The same list when nothing is being prepared. */
export function dropPreparingToolExecutions(list: ToolExecution[]): ToolExecution[] {
  return list.some((tool) => tool.preparing) ? list.filter((tool) => !tool.preparing) : list
}

/** No tool runs on once its turn has ended. What a tool said itself of its failure stays. */
export function endRunningTools(
  list: readonly ToolExecution[],
  error = 'Interrupted before completion.',
): ToolExecution[] {
  return list
    .filter((tool) => !tool.preparing)
    .map((tool) =>
      tool.status === 'running' ? { ...tool, status: 'error', error: tool.error || error } : tool,
    )
}
