import { findNamedToolMarkers, type WrittenCall } from '@/engine/markers/tool-markers'
import {
  type ModelToolCall,
  readToolArguments,
  UNREADABLE_ARGUMENTS,
} from '@/engine/turn/tool-call-chunks'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { JsonObject } from '@/foundation/values/json-values'
import type { LocalParts } from '../local-turn/local-parts'
import type { LocalTurnToken } from '../turns/running-turns'
import { findPrintedFiles, runFileMarker, savePrintedFile } from './file-calls'
import { localFileTools } from './local-file-tools'
import { ownToolNamed } from './own-tools'
import { quoteFinder } from './quoted-texts'
import { callServerTool, offeredTools, searchWeb } from './server-tools'
import { failedTool, type ToolOutcome } from './tool-outcomes'

/** What one answer of the model asks for. */
export interface RoundCalls {
  nativeCalls: ModelToolCall[]
  /** Found in the text while it streamed. */
  markerCalls: WrittenCall[]
  /** What the answer says, without its thoughts; it may hold more of them. */
  answerText: string
}

export interface RoundResults {
  /** One for each native call, in their order. */
  native: ToolExecution[]
  others: ToolExecution[]
}

export type ToolParts = Parameters<typeof localFileTools>[0] &
  Pick<LocalParts, 'askUserStore'> &
  Parameters<typeof callServerTool>[0] &
  Parameters<typeof searchWeb>[0]

/**
 * Runs the tools one after another, and tells of each when it starts and when it has run. A tool that fails
 * says so in its result and stops nothing.
 */
export async function runRoundTools(
  parts: ToolParts,
  turn: LocalTurnToken,
  { nativeCalls, markerCalls, answerText }: RoundCalls,
  onProgress: (tool: ToolExecution) => void = () => {},
): Promise<RoundResults> {
  const files = localFileTools(parts, turn)
  const { signal } = turn.abort
  const chat = parts.chats.get(turn.sessionId) ?? { messages: [] }
  const isQuoted = quoteFinder(chat.messages)
  const serverTools = offeredTools(parts, chat)

  async function run(
    toolName: string,
    work: () => Promise<ToolOutcome | undefined>,
    id: string = crypto.randomUUID(),
  ): Promise<ToolExecution[]> {
    if (signal.aborted) return []
    onProgress({ id, toolName, status: 'running' })
    const outcome = await work().catch((error) => {
      const reason = error instanceof Error ? error.message : ''
      return failedTool(toolName, reason || 'Failed to execute tool')
    })
    if (!outcome) return []
    const tool = { id, ...outcome }
    onProgress(tool)
    return [tool]
  }

  const runNativeCall = async (name: string, args: JsonObject): Promise<ToolOutcome> =>
    (await ownToolNamed(name)?.run(args, { turn, files, askUserStore: parts.askUserStore })) ??
    (await callServerTool(parts, serverTools, name, args, signal)) ??
    (await searchWeb(parts, name, args, signal)) ??
    failedTool(name, `Unknown tool: ${name}`)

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
    if (isQuoted(call.marker, 'orbel')) continue
    const { name, arguments: args } = call
    const work = async () =>
      (await runFileMarker(files, call)) ?? callServerTool(parts, serverTools, name, args, signal)
    others.push(...(await run(name, work)))
  }
  if (native.length + others.length === 0) {
    for (const file of findPrintedFiles(answerText)) {
      // The user may have given the same text under the same name, to have it saved.
      if (isQuoted(file.opening + file.content, file.opening)) continue
      // The model was told. One that prints it all the same would repeat itself to the last round.
      if (turn.unsavedPrints.includes(file.path)) continue
      const saved = await run('file.write', () => savePrintedFile(files, file))
      if (saved[0]?.status === 'error') turn.unsavedPrints.push(file.path)
      others.push(...saved)
    }
  }
  return { native, others }
}
