import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { toolResultText, writeToolResultBlock } from '../markers/tool-markers'
import { hasCutOffNotice } from '../reply/cut-off-notice'
import { canContinueReply, isPendingReplyPlaceholder } from '../reply/reply-continuation'
import { displayContentForRole } from '../reply/thinking-text'

/** What a model is asked for when its reply broke off. */
export const GO_ON = 'Go on exactly where your last message breaks off, and repeat nothing of it.'

/** Ends a reply that the user stopped: without it, the rest of it would come with their next message. */
export const STOPPED = '[The user stopped me here. I go on with this only if they still want it.]'

/** Marks the message in which a reply that goes on gets what its tools gave. */
export const RESULTS_ORIGIN = 'tool-results'

/** One line for each tool, where the model has read the whole result in its own turn. */
function toolResultBlocks(tools: readonly ToolExecution[], isWhole: boolean): string {
  return tools
    .filter((tool) => tool.status !== 'running')
    .map((tool) => {
      const outcome = tool.status === 'success' ? 'Completed successfully' : 'Failed'
      const text = isWhole ? toolResultText(tool) : tool.summary || tool.error
      return writeToolResultBlock(tool, text || outcome)
    })
    .join('\n')
}

/** What the user has asked for stands before all this, and would be the first to be left out. */
const MOST_LETTERS = 60_000

/** In the cloud, each "Continue" begins a reply of its own: those before it are parts of the same work. */
function unfinishedReplies(messages: readonly ChatMessage[]): ChatMessage[] {
  // The reply to a new message stands there already.
  const replies = messages.filter(
    (message) => message.role === 'assistant' && !isPendingReplyPlaceholder(message),
  )
  const newest = replies.at(-1)
  if (!newest || (newest !== messages.at(-1) && !canContinueReply(newest))) return []
  const parts = [newest]
  for (const reply of replies.slice(0, -1).toReversed()) {
    if (!hasCutOffNotice(reply.content) || lettersFound([reply, ...parts]) > MOST_LETTERS) break
    parts.unshift(reply)
  }
  return parts
}

const lettersFound = (replies: ChatMessage[]) =>
  replies
    .flatMap(({ toolExecutions = [] }) => toolExecutions)
    .reduce((sum, { result = '' }) => sum + result.length, 0)

/**
 * The stored messages as a model reads them again: without markers, reasoning and empty messages,
 * which endpoints refuse. A reply that is to go on brings all that its tools found.
 */
export function formatReplayMessages(messages: readonly ChatMessage[]): ChatMessage[] {
  const last = messages.at(-1)
  const unfinished = unfinishedReplies(messages)
  return messages
    .flatMap((message): ChatMessage[] => {
      const { role, toolExecutions = [], toolCalls } = message
      const said = displayContentForRole(role, message.content)
      const isWhole = unfinished.includes(message)
      const results =
        role === 'assistant' && !toolCalls?.length ? toolResultBlocks(toolExecutions, isWhole) : ''
      // What the app's end cut off counts as stopped, too, but has no time of its end.
      const isStopped = message.turnOutcome === 'stopped' && message.finishTime
      if (message !== last) {
        const parts = [said.trim() && said, results, isStopped && STOPPED]
        return [{ ...message, content: parts.filter(Boolean).join('\n\n') }]
      }
      if (!results) return [{ ...message, content: said }]
      return [
        { ...message, content: said },
        {
          id: crypto.randomUUID(),
          role: 'user',
          origin: RESULTS_ORIGIN,
          content: said.trim() ? `${results}\n\n${GO_ON}` : results,
          createdAt: message.createdAt,
        },
      ]
    })
    .filter(({ content, images }) => content.trim() !== '' || images?.length)
}
