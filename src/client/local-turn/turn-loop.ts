import { isAbort } from '@/api/http/fetch-errors'
import { isBlankAssistantReply, NO_ANSWER } from '@/engine/free-chat/reply-debt'
import { toolResultText, writeToolResultBlock } from '@/engine/markers/tool-markers'
import { outputLimitNotice, toolRoundsNotice } from '@/engine/reply/cut-off-notice'
import {
  displayContentForRole,
  isThinkingBlockOpen,
  THINKING_CLOSE,
} from '@/engine/reply/thinking-text'
import { callForHistory, type ModelToolCall } from '@/engine/turn/tool-call-chunks'
import type { TurnMessage } from '@/engine/turn/turn-host'
import { untilAborted } from '@/foundation/async/until-aborted'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { wasLeft } from '@/platform/open-database'
import { type RoundResults, runRoundTools, type ToolParts } from '../local-tools/local-tools'
import { readCompletionStream } from '../model-call/completion-stream'
import { ModelCallError } from '../model-call/model-call-error'
import { type ModelCaller, type ModelRequest, postToModel } from '../model-call/model-request'
import { ReplyRound } from '../model-call/reply-round'
import { SilenceWatch } from '../model-call/silence-watch'
import type { LocalParts } from './local-parts'
import type { LocalTurn } from './local-reply'
import { chargeAnswer, turnEndings } from './turn-endings'

export const MAX_ROUNDS = 15
/** A phone may end the app at any time, and a long reply would be lost with it. */
const KEEP_TEXT_MS = 3_000

export type TurnParts = ModelCaller &
  ToolParts &
  Pick<LocalParts, 'settings' | 'chats' | 'freeChat' | 'log' | 'refreshUserData'> & {
    /** The turn is over, and its chat may hold messages without an answer. */
    onEnded: (chatId: string) => void
  }

/** Runs a prepared turn to its end, which the chat stream tells. Never fails. */
export async function runLocalTurn(parts: TurnParts, turn: LocalTurn): Promise<void> {
  const { chats, turns, freeChat, onEnded } = parts
  const { token, reply } = turn
  const { signal } = token.abort
  const end = turnEndings(parts)
  try {
    if (!signal.aborted) announceNewRecord(parts, turn)
    const done = { rounds: 0, toolCalls: 0 }
    while (!signal.aborted) {
      if (!(await runRound(parts, turn, done))) break
    }
    if (signal.aborted) end.stopped(turn)
    else if (isBlankAssistantReply(reply.now)) end.failed(turn, new Error(NO_ANSWER))
    else end.complete(turn)
  } catch (error) {
    const reason = error instanceof ModelCallError ? error.context : {}
    // A page that is left has its requests cut off, which is no failure. Nobody says why, then.
    const mayBeLeft = Object.keys(reason).length === 0
    const isCutOff = mayBeLeft && (await untilAborted(wasLeft(), signal).catch(() => false))
    const chat = chats.get(token.sessionId)
    // Without a word yet, a free chat begins the reply anew. In others, the user may have it go on.
    if (isCutOff && isBlankAssistantReply(reply.now) && chat && freeChat.isOn(chat)) {
      token.askedOutcome = 'interrupted'
    }
    if (isCutOff || isAbort(error, signal)) end.stopped(turn)
    else end.failed(turn, error)
    // Why a model refuses the key is not for it to say: the user may have to sign in again.
    if (reason.httpStatus === 401) void parts.refreshUserData()
  }
  if (turns.endLocal(token)) onEnded(token.sessionId)
}

/** The server makes a record of the chat before the first call of its model. */
function announceNewRecord({ account, chats }: TurnParts, { token, reply }: LocalTurn): void {
  const { sessionId, streamId } = token
  const { webUrl, accessToken } = account.state
  if (!webUrl || !accessToken || chats.get(sessionId)?.llmSessionId) return
  reply.tell({ type: 'session-preparing', messageId: reply.id, streamId })
}

/** What a turn has done so far. */
interface TurnWork {
  rounds: number
  toolCalls: number
}

/** The limit that ends the turn: that of the user, or of all turns. */
function limitReached({ settings }: TurnParts, { rounds, toolCalls }: TurnWork) {
  const { maxToolCallsPerTurn } = settings.harness()
  if (toolCalls >= maxToolCallsPerTurn) return maxToolCallsPerTurn
  return rounds >= MAX_ROUNDS ? MAX_ROUNDS : undefined
}

/** The tools with this one as it now stands; it takes the place of its preview, the first that is left. */
function withTool(shown: readonly ToolExecution[] = [], tool: ToolExecution): ToolExecution[] {
  const index = shown.findIndex(({ id, preparing }) => id === tool.id || preparing)
  const before = shown[index]
  if (!before) return [...shown, tool]
  const isRunning = tool.status === 'running'
  return shown.with(index, isRunning ? { ...tool, summary: before.summary } : tool)
}

/** One answer of the model with the tools it asks for; true when the model is to go on. */
async function runRound(parts: TurnParts, turn: LocalTurn, done: TurnWork): Promise<boolean> {
  const { chats, turns, log } = parts
  const { token, reply } = turn
  const { round, isTruncated } = await streamAnswer(parts, turn)
  await log.audit({
    sessionId: token.sessionId,
    messageId: reply.id,
    content: reply.now.content,
    referencedResultIds: round.referencedResultIds,
    modelId: turn.wireModelId,
  })
  if (token.abort.signal.aborted) return false
  const calls = round.calls(isTruncated)
  if (isTruncated) addNotice(turn, outputLimitNotice(reply.now.content))

  const results = await runRoundTools(parts, token, calls, (tool) => {
    if (turns.isOver(token)) return
    write(turn, '', withTool(reply.now.toolExecutions, tool))
    // Should the app end amid the tools, it must know which have run: they would run again. That one
    // has begun may wait for its turn, as long chats take a while to write.
    chats.save()
    if (tool.status !== 'running') void chats.whenSaved()
  })
  if (turns.isOver(token)) return false
  const tools = [...results.native, ...results.others]
  chargeAnswer(parts, turn)
  done.rounds++
  done.toolCalls += tools.length
  const limit = limitReached(parts, done)
  if (limit && tools.length > 0) addNotice(turn, toolRoundsNotice(limit))
  // Not all that were called may have run.
  const haveRun = reply.now.toolExecutions?.filter(({ status }) => status !== 'running')
  if (haveRun) write(turn, '', haveRun)
  chats.save()

  if (tools.length === 0 || isTruncated || limit) return false
  // Only what this answer says: the ones before it stand in the messages before.
  turn.messages.push(...messagesOfResults(calls.answerText, calls.nativeCalls, results))
  const { content } = reply.now
  // What the model says after its tools must not run on in the sentence before them.
  const isInParagraph =
    displayContentForRole('assistant', content) !== '' && !content.endsWith('\n')
  if (isInParagraph && !isThinkingBlockOpen(content)) write(turn, '\n\n')
  return true
}

async function streamAnswer(parts: TurnParts, turn: LocalTurn) {
  const { chats, turns } = parts
  const { token, reply } = turn
  const watch = new SilenceWatch(token.abort.signal)
  const { rawContent = '' } = reply.now
  const round = new ReplyRound(reply.now, (text, tools) => {
    // What had arrived when the reply was stopped would be its first words after that.
    if (!turns.isOver(token) && !token.abort.signal.aborted) write(turn, text, tools)
  })
  const keeping = setInterval(() => chats.save(), KEEP_TEXT_MS)
  try {
    const { body } = await postToModel(parts, requestOf(turn), watch.signal)
    if (!body) throw new ModelCallError('No response body')
    const { isTruncated } = await readCompletionStream(body, round.add, watch.heard)
    return { round, isTruncated }
  } catch (error) {
    throw watch.error ?? error
  } finally {
    clearInterval(keeping)
    watch.end()
    round.finish()
    reply.change({ rawContent: rawContent + round.rawText })
  }
}

/** Adds text, and puts the tools as they now stand in place of those before. */
function write({ reply }: LocalTurn, delta: string, toolExecutions?: ToolExecution[]): void {
  const tools = toolExecutions && { toolExecutions }
  reply.tell({ type: 'delta', messageId: reply.id, delta, ...tools })
}

function addNotice(turn: LocalTurn, notice: string): void {
  const isThinking = isThinkingBlockOpen(turn.reply.now.content)
  write(turn, `${isThinking ? THINKING_CLOSE : ''}\n\n${notice}`)
}

const requestOf = (turn: LocalTurn): ModelRequest => ({
  source: [turn.token.sessionId, turn.token.streamId, turn.reply.id],
  scene: 'chat',
  purpose: 'main',
  reasoningEffort: turn.reasoningEffort,
  headers: { Accept: 'text/event-stream', 'Cache-Control': 'no-cache' },
  body: {
    model: turn.wireModelId,
    messages: turn.messages,
    tools: turn.tools,
    stream: true,
    max_tokens: 16_384,
    temperature: 0.7,
  },
})

/** What the model reads of its tools: the results of its calls, then those of its written markers. */
function messagesOfResults(
  replyText: string,
  calls: readonly ModelToolCall[],
  { native, others }: RoundResults,
): TurnMessage[] {
  const blocks = others.map((tool) => writeToolResultBlock(tool, toolResultText(tool)))
  const ofMarkers: TurnMessage[] =
    blocks.length > 0 ? [{ role: 'user', content: blocks.join('\n\n') }] : []
  if (calls.length === 0) {
    // Nothing is left of an answer that was a marker, and endpoints refuse a message without words.
    return replyText ? [{ role: 'assistant', content: replyText }, ...ofMarkers] : ofMarkers
  }
  return [
    {
      role: 'assistant',
      content: replyText || null,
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
