import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { writeToolResultBlock } from '../markers/tool-markers'
import { displayContentForRole } from '../reply/thinking-text'

/** One line for each tool: the model has read the whole result in its own turn. */
function toolResultBlocks(tools: readonly ToolExecution[]): string {
  return tools
    .filter((tool) => tool.status !== 'running')
    .map((tool) => {
      const outcome = tool.status === 'success' ? 'Completed successfully' : 'Failed'
      return writeToolResultBlock(tool, tool.summary || tool.error || outcome)
    })
    .join('\n')
}

/** The stored messages as a model reads them again: without markers, reasoning and empty replies. */
export function formatReplayMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  return messages
    .map((message, index) => {
      const content = displayContentForRole(message.role, message.content)
      const isEarlierReply = message.role === 'assistant' && index < messages.length - 1
      const tools = (isEarlierReply && !message.toolCalls?.length && message.toolExecutions) || []
      if (tools.length === 0) return { ...message, content }
      return { ...message, content: `${content}\n\n${toolResultBlocks(tools)}`.trim() }
    })
    .filter(
      (message) =>
        message.content.trim() !== '' ||
        message.images?.length ||
        message.toolCalls?.length ||
        message.toolExecutions?.length,
    )
}
