import type { ToolExecution } from '@/foundation/records/chat-records'

/** The tool in the place of the entry with its id, else at the end. */
export function upsertToolExecution(
  list: readonly ToolExecution[],
  kind: 'tool-input' | 'tool-start' | 'tool-complete',
  tool: ToolExecution,
): ToolExecution[] {
  // A started call replaces the preview that had no id of its own yet.
  const tools =
    kind === 'tool-start'
      ? list.filter((entry) => !(entry.preparing && entry.id.startsWith('pending-')))
      : [...list]
  const current = tools.find((entry) => entry.id === tool.id)
  if (!current) return [...tools, tool]
  // Late news of its input must not turn a running tool back into a preview.
  if (kind === 'tool-input' && !current.preparing) return tools
  return tools.map((entry) => (entry === current ? tool : entry))
}

/** The same list when nothing is being prepared. */
export function dropPreparingToolExecutions(list: ToolExecution[]): ToolExecution[] {
  return list.some((tool) => tool.preparing) ? list.filter((tool) => !tool.preparing) : list
}
