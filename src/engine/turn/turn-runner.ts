import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { errorText } from '@/foundation/async/error-text'
import type { NarrationPolicy, ToolExecution } from '@/foundation/records/chat-records'
import { asPlainObject, asText } from '@/foundation/values/json-values'
import { outputLimitNotice } from '../reply/cut-off-notice'
import { endRunningTools } from '../reply/tool-execution-list'
import {
  type DeliveryMode,
  normalizeDeliveryMode,
  normalizeNarrationPolicy,
  shouldCommitIterationScratch,
  shouldFlushDeliveryChunk,
  visibleBodyFromScratch,
} from './narration'
import { ReplyDraft } from './reply-draft'
import {
  callForHistory,
  type ModelToolCall,
  mergeToolCallChunks,
  readToolArguments,
  type StreamedToolCall,
  toolChunksToOpenAiCalls,
  UNREADABLE_ARGUMENTS,
} from './tool-call-chunks'
import {
  buildToolIterationLimitHint,
  hasToolIterationLimitHint,
  normalizeMaxToolIterations,
} from './tool-iterations'
import { TurnClock } from './turn-clock'
import type {
  CompletionChunk,
  ModelTool,
  ToolOutcome,
  TurnCapabilities,
  TurnHost,
  TurnLatency,
  TurnMessage,
  TurnRunContext,
  TurnRunResult,
  TurnToolContext,
} from './turn-host'

const ASK_USER_TOOL_NAME = 'ask.user'

/** How much more input of a tool is worth an event. */
const PREVIEW_STEP = 400
/** By then a call has mostly said which file it writes. */
const NAMED_AFTER = 100

const DEFAULT_CAPABILITIES: TurnCapabilities = {
  vault: false,
  sandbox: false,
  mcp: false,
  askUser: true,
  headless: false,
}

/** Runs one turn of an agent: rounds of model output and tools, until a round calls none. */
export function runTurn(host: TurnHost, context: TurnRunContext): Promise<TurnRunResult> {
  return new TurnRun(host, context).run()
}

class TurnRun {
  private readonly host: TurnHost
  private readonly context: TurnRunContext
  private readonly capabilities: TurnCapabilities
  private readonly maxRounds: number
  private readonly narrationPolicy: NarrationPolicy
  private readonly deliveryMode: DeliveryMode
  private readonly clock = new TurnClock()
  private readonly messages: TurnMessage[]
  private readonly previewSteps = new Map<string, number>()
  private readonly usedCallIds: Set<string>

  /** The message that is being written; a long reply may go through several. */
  private messageId: string
  private draft: ReplyDraft
  private tools: ToolExecution[]
  private modelId: string | undefined
  private hitToolIterationLimit = false

  constructor(host: TurnHost, context: TurnRunContext) {
    this.host = host
    this.context = context
    this.capabilities = { ...DEFAULT_CAPABILITIES, ...host.capabilities }
    this.maxRounds = normalizeMaxToolIterations(host.config?.maxToolIterations)
    this.narrationPolicy = normalizeNarrationPolicy(host.config?.narrationPolicy)
    this.deliveryMode = normalizeDeliveryMode(host.config?.deliveryMode)
    this.messages = [...context.messages]
    this.messageId = context.messageId
    this.draft = new ReplyDraft(context.initialAssistantContent, context.initialRawContent)
    this.tools = [...(context.initialToolExecutions ?? [])]
    this.usedCallIds = new Set(this.tools.map(({ id }) => id))
  }

  async run(): Promise<TurnRunResult> {
    try {
      this.hitToolIterationLimit = await this.work()
    } catch (error) {
      // An endpoint, too, may call its failure "aborted": only the signal tells of the user's stop.
      return this.end(this.context.signal.aborted ? 'stopped' : 'error', error)
    }
    return this.end('complete')
  }

  /** Says whether the tools had to be cut off. */
  private async work(): Promise<boolean> {
    this.checkCancelled()
    await this.emit({ type: 'session-preparing' })
    await this.addHostContext()
    const tools = await this.host.tools.listTools(this.toolContext())
    for (let round = 1; round <= this.maxRounds; round++) {
      const calls = await this.streamRound(tools)
      if (calls.length === 0) {
        this.draft.commit()
        return false
      }
      const content = (await this.settleNarration()) || null
      this.messages.push({ role: 'assistant', content, tool_calls: calls.map(callForHistory) })
      for (const call of calls) {
        if (await this.runTool(call)) return false
      }
    }
    await this.endWithoutTools()
    return true
  }

  private async addHostContext(): Promise<void> {
    const text = await this.host.memory?.buildContext?.(this.toolContext())
    if (!text) return
    const [first] = this.messages
    if (first?.role === 'system') {
      this.messages[0] = { ...first, content: `${first.content}\n\n${text}` }
    } else this.messages.unshift({ role: 'system', content: text })
  }

  private async streamRound(tools: ModelTool[]): Promise<ModelToolCall[]> {
    this.checkCancelled()
    await this.emit({ type: 'response-started' })
    this.clock.markRequest()
    const { signal, modelId, reasoningEffort } = this.context
    const calls: StreamedToolCall[] = []
    let isCutOff = false
    const stream = this.host.llm.streamCompletion({
      messages: this.messages,
      tools: tools.length > 0 ? tools : undefined,
      signal,
      modelId,
      reasoningEffort,
    })
    for await (const chunk of stream) {
      this.checkCancelled()
      if (chunk.kind === 'cut-off') isCutOff = true
      else await this.takeChunk(chunk, calls)
    }
    for (const { id } of calls) this.usedCallIds.add(id)
    await this.show(this.draft.endRound())
    if (!isCutOff) return toolChunksToOpenAiCalls(calls)
    await this.show(this.draft.notice(`\n\n${outputLimitNotice(this.draft.content)}`))
    return []
  }

  private async takeChunk(chunk: CompletionChunk, calls: StreamedToolCall[]): Promise<void> {
    if (chunk.kind === 'usage') {
      this.modelId = chunk.actualModel || this.modelId
      return
    }
    this.clock.markToken()
    if (chunk.kind === 'tool-call') {
      await this.previewTool(mergeToolCallChunks(calls, chunk, this.usedCallIds))
    } else if (chunk.kind === 'reasoning') await this.show(this.draft.reason(chunk.delta))
    else if (chunk.kind === 'text') await this.show(this.draft.write(chunk.delta))
    else if (chunk.kind === 'artifact') {
      const { artifact, marker } = chunk
      await this.emit({ type: 'inline-artifact', artifact, marker })
      await this.show(this.draft.write(marker))
    }
  }

  /** A call may hold a whole file, and the user waits while it is written. */
  private async previewTool({ id, name, arguments: text }: StreamedToolCall): Promise<void> {
    const { length } = text
    const step = length < NAMED_AFTER ? 0 : 1 + Math.floor(length / PREVIEW_STEP)
    if (!name || this.previewSteps.get(id) === step) return
    this.previewSteps.set(id, step)
    const call: ModelToolCall = { id, type: 'function', function: { name, arguments: text } }
    const summary = this.describe(call)
    const tool: ToolExecution = { id, toolName: name, status: 'running', preparing: true, summary }
    await this.emit({ type: 'tool-input', tool, inputChars: length })
  }

  /** Keeps or drops what the model said before its tool calls, and returns what it reads of it. */
  private async settleNarration(): Promise<string> {
    const { scratch } = this.draft
    if (shouldFlushDeliveryChunk(scratch, this.deliveryMode)) {
      await this.sealChunk()
      return visibleBodyFromScratch(scratch)
    }
    if (shouldCommitIterationScratch(scratch, this.narrationPolicy)) {
      const body = visibleBodyFromScratch(scratch)
      // What the model says after its tools must not run on in the sentence before them.
      if (body) await this.show(this.draft.notice('\n\n'))
      this.draft.commit()
      return body
    }
    this.draft.discard()
    if (scratch) await this.emit({ type: 'content-snapshot', content: this.draft.committed })
    return ''
  }

  /** Ends the current message; the reply goes on in a new one, if the host opens it. */
  private async sealChunk(): Promise<void> {
    this.draft.commit()
    const previousMessageId = this.messageId
    const sealedContent = this.draft.content
    const next = await this.host.delivery?.openNextChunk?.({
      previousMessageId,
      sealedContent,
      sealedRawContent: this.draft.raw,
    })
    if (!next) return
    this.messageId = next.messageId
    this.draft = new ReplyDraft()
    this.tools = []
    const { chunkIndex } = next
    await this.emit({ type: 'assistant-chunk', previousMessageId, chunkIndex, sealedContent })
  }

  /** True when the turn ends with this tool. */
  private async runTool(call: ModelToolCall): Promise<boolean> {
    this.checkCancelled()
    const { name } = call.function
    const running: ToolExecution = {
      id: call.id,
      toolName: name,
      status: 'running',
      arguments: call.function.arguments,
      summary: this.describe(call),
    }
    this.setTool(running)
    await this.emit({ type: 'tool-start', tool: running })
    const startedAt = Date.now()
    const outcome = await this.callTool(call)
    const { text, askUserRequest, followUpMessages = [], endsTurn = false, ...shown } = outcome
    if (askUserRequest) await this.emit({ type: 'ask-user', request: askUserRequest })
    const durationMs = Date.now() - startedAt
    this.clock.addTool(durationMs)
    const status = shown.error ? 'error' : 'success'
    const summary = shown.summary ?? running.summary
    await this.completeTool({ ...running, ...shown, status, summary, result: text, durationMs })
    this.messages.push(
      { role: 'tool', tool_call_id: call.id, name, content: text },
      ...followUpMessages,
    )
    return endsTurn
  }

  private describe(call: ModelToolCall): string | undefined {
    const { tools } = this.host
    if (!tools.describeCall) return call.function.name
    try {
      return tools.describeCall(call)
    } catch {
      return undefined
    }
  }

  /** A tool that fails tells the model why; only a stopped turn fails here. */
  private async callTool(call: ModelToolCall): Promise<ToolOutcome> {
    const { askUser, headless } = this.capabilities
    if (call.function.name === ASK_USER_TOOL_NAME && (headless || !askUser)) {
      const text = 'ask.user is unavailable in headless mode.'
      return { text, error: text, summary: 'ask.user blocked (headless)' }
    }
    if (!readToolArguments(call.function.arguments)) {
      return { text: `Error: ${UNREADABLE_ARGUMENTS}`, error: UNREADABLE_ARGUMENTS }
    }
    try {
      const outcome = await this.host.tools.executeTool(call, this.toolContext())
      const { error, text } = outcome
      return error ? { ...outcome, text: `Error: ${error}\n${text}` } : outcome
    } catch (reason) {
      this.checkCancelled()
      const error = errorText(reason)
      return { text: `Error: ${error}`, error }
    }
  }

  private async completeTool(tool: ToolExecution): Promise<void> {
    this.setTool(tool)
    await this.emit({ type: 'tool-complete', tool })
  }

  private setTool(tool: ToolExecution): void {
    this.tools = [...this.tools.filter((entry) => entry.id !== tool.id), tool]
  }

  /** After the last round of tools: one more answer, or a notice that the reply can go on. */
  private async endWithoutTools(): Promise<void> {
    if (this.host.config?.toolBudgetExhaustedMode === 'final-completion') {
      await this.streamRound([])
    } else if (!hasToolIterationLimitHint(this.draft.committed)) {
      await this.show(this.draft.notice(buildToolIterationLimitHint(this.maxRounds)))
    }
    this.draft.commit()
  }

  private async end(outcome: TurnRunResult['outcome'], failure?: unknown): Promise<TurnRunResult> {
    const running = this.tools.filter(({ status }) => status === 'running')
    for (const tool of endRunningTools(running)) await this.completeTool(tool)
    const error = failure === undefined ? undefined : errorText(failure)
    const result: TurnRunResult = {
      outcome,
      content: this.draft.content,
      rawContent: this.draft.raw,
      toolExecutions: this.tools,
      modelId: this.modelId,
      hitToolIterationLimit: this.hitToolIterationLimit,
      error,
      latency: this.clock.latency(),
    }
    const { content, rawContent, toolExecutions, modelId, latency } = result
    const shared = { turnOutcome: outcome, content, toolExecutions, latency }
    if (outcome === 'error') {
      const code = asText(asPlainObject(failure)?.code)
      await this.emit({ ...shared, type: 'error', error: error ?? '', code })
    } else {
      const finishTime = new Date().toISOString()
      await this.emit({ ...shared, type: 'done', rawContent, modelId, finishTime })
    }
    return result
  }

  private async show(piece: string): Promise<void> {
    // The tools have events of their own: their calls may hold whole files.
    if (piece) await this.emit({ type: 'delta', delta: piece })
  }

  private async emit(fields: TurnEventFields & { latency?: TurnLatency }): Promise<void> {
    const { turnId, streamId, sessionId } = this.context
    const messageId = this.messageId
    await this.host.persistence.emit({ turnId, streamId, sessionId, messageId, ...fields })
  }

  private toolContext(): TurnToolContext {
    const { turnId, streamId, sessionId, signal } = this.context
    const capabilities = this.capabilities
    return { turnId, streamId, sessionId, messageId: this.messageId, signal, capabilities }
  }

  private checkCancelled(): void {
    if (this.context.signal.aborted) {
      throw new DOMException('The chat request was cancelled.', 'AbortError')
    }
  }
}
