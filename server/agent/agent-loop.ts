import { randomUUID } from 'node:crypto'
import { outputLimitNotice, toolRoundsNotice } from '@/engine/reply/cut-off-notice'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import type {
  CompletionOptions,
  CompletionRequest,
  LanguageModel,
  ModelMessage,
  ToolCall,
} from '../model/completion'
import { ToolCallCollector } from '../model/tool-call-collector'
import type { AgentTool } from './agent-tool'
import type { AgentVoice } from './agent-voice'

export const MAX_ROUNDS = 25

const STOPPED = 'Interrupted before completion.'

/** What the loop itself needs; tools may ask for more. */
interface LoopContext {
  voice: AgentVoice
  signal: AbortSignal
}

interface AgentTask<Context extends LoopContext> {
  model: LanguageModel
  request: CompletionRequest
  tools: AgentTool<Context>[]
  context: Context
  language?: CompletionOptions['language']
  /** Called between two rounds; a background task may be held here. */
  betweenRounds?: () => Promise<void>
}

/** Asks the model, runs the tools it calls and asks again, until it calls none. */
export async function runAgent<Context extends LoopContext>(
  task: AgentTask<Context>,
): Promise<void> {
  const { request, context } = task
  const { voice } = context
  const messages = [...request.messages]
  for (let round = 0; round < MAX_ROUNDS; round++) {
    if (round > 0) await task.betweenRounds?.()
    context.signal.throwIfAborted()
    const { text, calls } = await readAnswer(task, messages)
    if (calls.length === 0) return
    voice.settleNarration()
    messages.push({ role: 'assistant', content: text, tool_calls: calls })
    for (const call of calls) messages.push(await runTool(task, call))
  }
  voice.say(`\n\n${toolRoundsNotice(MAX_ROUNDS)}`)
}

async function readAnswer<Context extends LoopContext>(
  task: AgentTask<Context>,
  messages: ModelMessage[],
) {
  const { model, request, tools, context, language } = task
  const { voice, signal } = context
  voice.beginRound()
  const definitions = tools.map(({ name, description, parameters }) => ({
    type: 'function' as const,
    function: { name, description, parameters },
  }))
  const chunks = await model.complete(
    { ...request, messages, ...(definitions.length > 0 && { tools: definitions }) },
    { signal, language },
  )
  const collector = new ToolCallCollector()
  let text = ''
  for await (const { choices } of chunks) {
    const [choice] = choices
    if (!choice) continue
    const { content, reasoning_content: reasoning, tool_calls: pieces = [] } = choice.delta
    if (reasoning) voice.think(reasoning)
    if (content) voice.say(content)
    text += content ?? ''
    for (const piece of pieces) {
      const { id, function: called } = collector.add(piece)
      const { name: toolName, arguments: input } = called
      if (toolName) voice.prepareTool({ id, toolName, status: 'running', arguments: input })
    }
    if (choice.finish_reason !== 'length') continue
    // A tool call that was cut off must not run.
    voice.say(`\n\n${outputLimitNotice(text)}`)
    return { text, calls: [] }
  }
  return { text, calls: collector.inOrder() }
}

/** A failure is the tool's answer: the model reads it and may try something else. */
async function runTool<Context extends LoopContext>(
  { tools, context }: AgentTask<Context>,
  call: ToolCall,
): Promise<ModelMessage> {
  const { voice, signal } = context
  const { name, arguments: input } = call.function
  signal.throwIfAborted()
  const startedAt = Date.now()
  const tool = tools.find((candidate) => candidate.name === name)
  const execution: ToolExecution = {
    id: call.id || randomUUID(),
    toolName: name,
    status: 'running',
    arguments: input,
    summary: tool && announcement(tool, input),
  }
  voice.startTool(execution)
  const end = (result: Partial<ToolExecution>) =>
    voice.endTool({ ...execution, durationMs: Date.now() - startedAt, ...result })
  try {
    if (!tool) throw new Error(`Unknown tool: ${name}`)
    const { text, summary = execution.summary } = await tool.run(readArguments(input), context)
    end({ status: 'success', summary })
    return { role: 'tool', tool_call_id: call.id, name, content: text }
  } catch (error) {
    const message = signal.aborted ? STOPPED : (error as Error).message
    end({ status: 'error', error: message })
    signal.throwIfAborted()
    return { role: 'tool', tool_call_id: call.id, name, content: `Error: ${message}` }
  }
}

/** Arguments that are wrong are for the model to hear of, once the tool runs. */
function announcement(tool: Pick<AgentTool, 'announce'>, input: string): string | undefined {
  try {
    return tool.announce?.(readArguments(input))
  } catch {
    return undefined
  }
}

function readArguments(text: string): JsonObject {
  if (!text.trim()) return {}
  const value: unknown = JSON.parse(text)
  if (isRecord(value)) return value
  throw new Error('The arguments must be a JSON object.')
}
