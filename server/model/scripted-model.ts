import { randomUUID } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'
import {
  type CompletionChoice,
  type CompletionChunk,
  type CompletionRequest,
  type LanguageModel,
  ModelError,
  textOf,
} from './completion'
import { answer, ponder } from './script/answer'
import { readScene, type Step } from './script/scene'

const FIRST_WORD_MS = 600
const PIECE_MS = 28
const SLOWLY = 5

/** Models write in pieces of a few letters. */
const PIECES = /\p{Script=Han}{1,3}|\s*[^\s\p{Script=Han}]{1,8}|\s+/gu

/** Files in tool calls: nobody reads along, and the user waits. */
const FILE_PIECES = /.{1,60}/gsu

/** Answers from a script, at the pace of a real model: 1 is lifelike, 0 at once. */
export function scriptedModel(pace: number): LanguageModel {
  return {
    async complete(request, { signal, language } = {}) {
      const scene = readScene(request, language)
      const sideTask = answerSideTask(request)
      const steps = sideTask === undefined ? restOf(answer(scene), request) : [{ say: sideTask }]
      if (request.reasoning_effort === 'high' && scene.round === 0) steps.unshift(...ponder(scene))
      const tempo = pace * (/\bslow\b/.test(scene.text) ? SLOWLY : 1)
      if (tempo > 0) await delay(FIRST_WORD_MS * tempo, undefined, { signal })
      const [first] = steps
      if (first && 'fail' in first) throw failure(first)
      return play(steps, tempo, signal)
    },
  }
}

/** A reply that is to go on stands last in the conversation: what it has said isn't said again. */
function restOf(steps: Step[], { messages }: CompletionRequest): Step[] {
  const last = messages.at(-1)
  const said = last?.role === 'assistant' ? textOf(last) : ''
  return steps.map((step) =>
    'say' in step && step.say.startsWith(said) ? { say: step.say.slice(said.length) } : step,
  )
}

async function* play(steps: Step[], tempo: number, signal?: AbortSignal) {
  let calls = 0
  let finish = 'stop'
  for (const step of steps) {
    if ('fail' in step) throw failure(step)
    if ('cutOff' in step) finish = 'length'
    for (const delta of deltasOf(step, calls)) {
      if (tempo > 0) await delay(PIECE_MS * tempo, undefined, { signal })
      signal?.throwIfAborted()
      yield chunk(delta, null)
    }
    if ('call' in step) {
      calls += 1
      finish = 'tool_calls'
    }
  }
  yield chunk({}, finish)
}

function* deltasOf(step: Step, index: number): Generator<CompletionChoice['delta']> {
  if ('think' in step) for (const piece of pieces(step.think)) yield { reasoning_content: piece }
  if ('say' in step) for (const piece of pieces(step.say)) yield { content: piece }
  if (!('call' in step)) return
  const name = step.call
  yield {
    tool_calls: [
      { index, id: `call_${randomUUID()}`, type: 'function', function: { name, arguments: '' } },
    ],
  }
  for (const piece of JSON.stringify(step.with).match(FILE_PIECES) ?? []) {
    yield { tool_calls: [{ index, function: { arguments: piece } }] }
  }
}

const pieces = (text: string) => text.match(PIECES) ?? []

const chunk = (
  delta: CompletionChoice['delta'],
  finish_reason: string | null,
): CompletionChunk => ({
  model: 'orbel-script',
  choices: [{ index: 0, delta, finish_reason }],
})

const failure = ({ fail, status, code }: Extract<Step, { fail: string }>) =>
  new ModelError(fail, status, code)

const TITLE_LENGTH = 24
const WHOLE_WORDS = /^.{16,24}(?=\s)/

/** The app also asks models for chat titles and summaries; these can be made without understanding. */
function answerSideTask(request: CompletionRequest): string | undefined {
  const [system] = request.messages
  const task = system?.role === 'system' ? textOf(system) : ''
  const { text } = readScene(request)
  if (task.includes('chat title')) {
    const line = text.split('\n')[0]?.trim() ?? ''
    if (line.length <= TITLE_LENGTH) return line
    return `${WHOLE_WORDS.exec(line)?.[0] ?? line.slice(0, TITLE_LENGTH)}…`
  }
  if (task.startsWith('Summarize the earlier part')) {
    return text.replace(/\s+/g, ' ').slice(0, 1200)
  }
  if (task.startsWith('Answer for a small program')) {
    return readScene(request).isChinese
      ? '内置脚本对此无话可说；换成真正的模型后，这里会是它的回答。'
      : 'The built-in script has nothing to say about this. With a real model, its answer stands here.'
  }
  return undefined
}
