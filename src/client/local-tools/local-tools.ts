import { findNamedToolMarkers, type MarkerCall } from '@/engine/markers/tool-markers'
import {
  type ModelToolCall,
  readToolArguments,
  UNREADABLE_ARGUMENTS,
} from '@/engine/turn/tool-call-chunks'
import { errorText } from '@/foundation/async/error-text'
import { timeNowResult } from '@/foundation/models/time-for-model'
import {
  formatAskAnswersForModel,
  parseAskUserQuestions,
} from '@/foundation/records/ask-user-questions'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import type { LocalTurnToken } from '../turns/running-turns'
import { findPrintedFiles, runFileMarker, runNativeFileCall, savePrintedFile } from './file-calls'
import { localFileTools } from './local-file-tools'
import { callServerTool, searchWeb } from './server-tools'
import { failedTool, type ToolOutcome } from './tool-outcomes'

/** What one answer of the model asks for. */
export interface RoundCalls {
  nativeCalls: ModelToolCall[]
  /** Found in the text while it streamed. */
  markerCalls: MarkerCall[]
  /** What the answer says, without its thoughts; it may hold more of them. */
  answerText: string
}

export interface RoundResults {
  /** One for each native call, in their order. */
  native: ToolExecution[]
  others: ToolExecution[]
}

export type ToolParts = Parameters<typeof localFileTools>[0] &
  Parameters<typeof askUser>[0] &
  Parameters<typeof callServerTool>[0] &
  Parameters<typeof searchWeb>[0]

/** Runs the tools one after another. A tool that fails says so in its result and stops nothing. */
export async function runRoundTools(
  parts: ToolParts,
  turn: LocalTurnToken,
  { nativeCalls, markerCalls, answerText }: RoundCalls,
): Promise<RoundResults> {
  const files = localFileTools(parts, turn)
  const { signal } = turn.abort

  async function run(
    toolName: string,
    work: () => Promise<ToolOutcome | undefined>,
    id: string = crypto.randomUUID(),
  ): Promise<ToolExecution[]> {
    if (signal.aborted) return []
    try {
      const outcome = await work()
      return outcome ? [{ id, ...outcome }] : []
    } catch (error) {
      const reason = error instanceof Error ? error.message : ''
      return [{ id, ...failedTool(toolName, reason || 'Failed to execute tool') }]
    }
  }

  async function runNativeCall(name: string, args: JsonObject): Promise<ToolOutcome> {
    if (/^time[._]now$/.test(name)) {
      const { text, summary } = timeNowResult()
      return { toolName: 'time.now', status: 'success', summary, result: text }
    }
    if (/^ask[._]user$/.test(name)) return askUser(parts, turn, args)
    return (
      (await runNativeFileCall(files, name, args)) ??
      (await callServerTool(parts, name, args, signal)) ??
      (await searchWeb(parts, name, args)) ??
      failedTool(name, `Unknown tool: ${name}`)
    )
  }

  const native: ToolExecution[] = []
  for (const { id, function: call } of nativeCalls) {
    const { name } = call
    const args = readToolArguments(call.arguments)
    const work = async () =>
      args ? runNativeCall(name, args) : failedTool(name, UNREADABLE_ARGUMENTS)
    native.push(...(await run(name, work, id)))
  }
  const others: ToolExecution[] = []
  for (const call of [...markerCalls, ...findNamedToolMarkers(answerText)]) {
    const { name, arguments: args } = call
    const work = async () =>
      (await runFileMarker(files, call)) ?? callServerTool(parts, name, args, signal)
    others.push(...(await run(name, work)))
  }
  if (native.length + others.length === 0) {
    for (const file of findPrintedFiles(answerText)) {
      others.push(...(await run('file.write', () => savePrintedFile(files, file))))
    }
  }
  return { native, others }
}

const TOOL_NAME = 'ask.user'

/** Puts questions to the user and waits. A stop of the turn counts as no answer. */
async function askUser(
  { askUserStore }: Pick<LocalParts, 'askUserStore'>,
  { sessionId, abort: { signal } }: LocalTurnToken,
  args: JsonObject,
): Promise<ToolOutcome> {
  try {
    const questions = parseAskUserQuestions(args)
    if (signal.aborted) throw new Error('Cancelled')
    const { request, promise } = askUserStore.requestAnswers(sessionId, questions)
    const cancel = () =>
      askUserStore.respond({ requestId: request.id, cancelled: true, answers: [] })
    signal.addEventListener('abort', cancel)
    const response = await promise
    signal.removeEventListener('abort', cancel)

    if (response.cancelled) {
      return failedTool(TOOL_NAME, 'User cancelled the question.', '询问已取消')
    }
    const answers = response.answers.filter(
      ({ selectedOptionIds, otherText }) => selectedOptionIds.length > 0 || otherText?.trim(),
    )
    return {
      toolName: TOOL_NAME,
      status: 'success',
      summary: `用户已回答（${answers.length} 题）`,
      result: formatAskAnswersForModel(answers),
    }
  } catch (error) {
    return failedTool(TOOL_NAME, errorText(error), '询问失败')
  }
}
