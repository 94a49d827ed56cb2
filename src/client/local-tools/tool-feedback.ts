import { toolResultText, writeToolResultBlock } from '@/engine/markers/tool-markers'
import { callForHistory, type ModelToolCall } from '@/engine/turn/tool-call-chunks'
import type { TurnMessage } from '@/engine/turn/turn-host'
import type { RoundResults } from './local-tools'

/** What the model reads of its tools: the results of its calls, then those of its written markers. */
export function messagesOfResults(
  replyText: string,
  calls: readonly ModelToolCall[],
  { native, others }: RoundResults,
): TurnMessage[] {
  const blocks = others.map((tool) => writeToolResultBlock(tool, toolResultText(tool)))
  const ofMarkers: TurnMessage[] =
    blocks.length > 0 ? [{ role: 'user', content: blocks.join('\n\n') }] : []
  if (calls.length === 0) return [{ role: 'assistant', content: replyText }, ...ofMarkers]
  return [
    {
      role: 'assistant',
      content: replyText,
      tool_calls: calls.map(callForHistory),
    },
    ...native.map(
      (tool, index): TurnMessage => ({
        role: 'tool',
        tool_call_id: tool.id,
        name: calls[index]?.function.name ?? tool.toolName,
        content: toolResultText(tool),
      }),
    ),
    ...ofMarkers,
  ]
}
