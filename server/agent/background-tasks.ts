import { randomUUID } from 'node:crypto'
import type { CloudAgentActivity, CloudJob } from '@/api/chat/cloud-chat-records'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { toolResultText, writeToolResultBlock } from '@/engine/markers/tool-markers'
import { namedText, withoutMarkdown } from '@/engine/reply/plain-line'
import { stripThinking } from '@/engine/reply/thinking-text'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { zoneOf } from '../account/account-time'
import type { Account } from '../account/accounts'
import type { BackgroundTask, Chat } from '../chats/record'
import type { ChatStore } from '../chats/store'
import { ApiError } from '../core/api-error'
import { requiredText } from '../core/request-body'
import type { MediaStore } from '../core/state/media-store'
import type { LanguageModel } from '../model/completion'
import { type AgentKit, type AgentTool, toolsFor } from './agent-tool'
import { modelHistory } from './model-history'
import { MAX_ROUNDS, runAgent } from './run-agent'
import { systemPrompt } from './system-prompt'

const MAX_RECENT = 10
const MAX_KEPT = 50
const RUNNING = ['queued', 'running']
const UNFINISHED = [...RUNNING, 'paused', 'incomplete', 'review']

interface TasksCore extends AgentKit {
  chats: ChatStore
  media: MediaStore
  model: LanguageModel
}

interface Run {
  abort: AbortController
  /** Set while the task is paused; calling it lets the task go on. */
  goOn?: () => void
}

/** What the user reads of a task in the end, and what was done for it. */
type Result = Pick<ChatMessage, 'content' | 'toolExecutions'>

/** Work of an agent that goes on after its reply. The result comes as a message of its own. */
export class BackgroundTasks {
  private readonly runs = new Map<string, Run>()

  constructor(private readonly core: TasksCore) {
    core.chats.onRemoved(({ tasks = [] }) => {
      for (const { id } of tasks) this.runs.get(id)?.abort.abort()
    })
  }

  readonly tool: AgentTool = {
    name: 'task.start',
    description:
      'Start longer work in the background. The user can go on chatting and gets the result as a new message.',
    parameters: {
      type: 'object',
      required: ['summary', 'instructions'],
      properties: {
        summary: { type: 'string', description: 'A few words for the user' },
        instructions: { type: 'string', description: 'All that the task needs to know' },
      },
    },
    run: (args, { account, chat }) => {
      const summary = requiredText(args, 'summary')
      const instructions = requiredText(args, 'instructions')
      return {
        text: `Started task ${this.start(account, chat, { summary, instructions })}`,
        summary,
      }
    },
  }

  /** Begins a task, which goes on by itself; its id. */
  start(
    account: Account,
    chat: Chat,
    about: Pick<BackgroundTask, 'summary' | 'instructions' | 'reminder'>,
  ): string {
    const id = randomUUID()
    const task: BackgroundTask = { id, kind: 'agent', ...about, status: 'queued', createdAt: now() }
    // A reminder may start one each day.
    chat.tasks = [...(chat.tasks ?? []).slice(-MAX_KEPT), task]
    void this.run(account, chat, task)
    return id
  }

  activityOf({ tasks = [] }: Chat): Pick<CloudAgentActivity, 'backgroundJobs' | 'recentJobs'> {
    const shown = tasks.map(forDevices)
    return {
      backgroundJobs: shown.filter(({ status }) => RUNNING.includes(status)),
      recentJobs: shown.filter(({ status }) => !RUNNING.includes(status)).slice(-MAX_RECENT),
    }
  }

  control(account: Account, chat: Chat, taskId: string, action: string): CloudJob {
    const task = this.find(chat, taskId)
    const run = this.runs.get(task.id)
    if (action === 'pause' && task.status === 'running') {
      this.change(chat, task, { pendingControl: 'pause', controlActor: 'user' })
    } else if (action === 'start' && task.status === 'paused') {
      this.change(chat, task, { status: 'running', controlActor: undefined })
      if (run?.goOn) run.goOn()
      else void this.run(account, chat, task)
    } else if (action === 'cancel' && UNFINISHED.includes(task.status)) {
      this.change(chat, task, {
        status: 'cancelled',
        pendingControl: undefined,
        controlActor: 'user',
        finishedAt: now(),
        canResume: false,
      })
      run?.abort.abort()
    } else {
      throw new ApiError(409, `A task that is "${task.status}" can't take "${action}"`)
    }
    return forDevices(task)
  }

  /** Goes on with a task that broke off or waits for the user's review. */
  resume(account: Account, chat: Chat, taskId: string, note?: string): CloudJob {
    const task = this.find(chat, taskId)
    if (!task.canResume) throw new ApiError(409, "This task can't go on")
    const isReviewed = task.status === 'review'
    if (note) addStep(task, `The user said: ${note}`)
    this.change(chat, task, {
      canResume: false,
      ...(isReviewed && { reviewPacks: undefined }),
      finishedAt: undefined,
    })
    void this.run(account, chat, task, isReviewed)
    return forDevices(task)
  }

  /** Tasks that ran when the server ended. */
  markBrokenOff(chat: Chat): void {
    for (const task of chat.tasks ?? []) {
      if (RUNNING.includes(task.status)) this.breakOff(chat, task, 'restart')
    }
  }

  private breakOff(chat: Chat, task: BackgroundTask, stopReason: 'restart' | 'rounds'): void {
    this.change(chat, task, {
      status: 'incomplete',
      stopReason,
      canResume: true,
      pendingControl: undefined,
      totalRounds: task.progress?.round,
      finishedAt: now(),
    })
    this.sayReminder(chat, task)
  }

  private async run(account: Account, chat: Chat, task: BackgroundTask, isReviewed = false) {
    const run: Run = { abort: new AbortController() }
    this.runs.set(task.id, run)
    this.change(chat, task, { status: 'running', startedAt: now() })
    const progress = new TaskProgress(task, () => {
      this.core.chats.save(chat)
      // What a tool did may be out in the world: a server that is killed now must know of it.
      this.core.chats.writeNow()
    })
    try {
      const result = await this.work(account, chat, task, run, progress)
      if (result !== undefined) this.deliver(chat, task, result, isReviewed)
    } catch (error) {
      const errorLabel = (error as Error).message
      this.change(chat, task, { status: 'failed', errorLabel, finishedAt: now() })
      if (!run.abort.signal.aborted) this.sayReminder(chat, task)
    } finally {
      this.runs.delete(task.id)
    }
  }

  /** What the agent says in the end; nothing when the task was cancelled or broke off. */
  private async work(
    account: Account,
    chat: Chat,
    task: BackgroundTask,
    run: Run,
    progress: TaskProgress,
  ): Promise<Result | undefined> {
    const { media, model } = this.core
    const question: ChatMessage = {
      id: task.id,
      role: 'user',
      content: wordsFor(task),
      createdAt: now(),
    }
    const answer: ChatMessage = { ...question, id: `${task.id}-answer`, role: 'assistant' }
    // A reminder may be about what was said here; other tasks were told all that they need.
    const said = task.reminder ? chat.messages : []
    const { outcome, error, content, toolExecutions, hitToolIterationLimit } = await runAgent({
      model,
      messages: [
        { role: 'system', content: systemPrompt(chat, this.core) },
        ...modelHistory(
          { ...chat, messages: [...said, question, answer] },
          answer,
          media,
          zoneOf(account),
        ),
      ],
      tools: toolsFor(chat, this.core).filter((tool) => tool !== this.tool),
      context: { account, chat, task, tell: progress.follow, signal: run.abort.signal },
      ids: { turnId: task.id, streamId: task.id, sessionId: chat.id, messageId: '' },
      // Nobody reads along: only what it says last is the result.
      narrationPolicy: 'discard',
      beforeAnswer: () => this.pauseIfAsked(chat, task, run),
    })
    if (outcome === 'error') throw new Error(error)
    if (run.abort.signal.aborted) return undefined
    if (!hitToolIterationLimit) {
      return { content: stripThinking(content) || (task.reminder ?? ''), toolExecutions }
    }
    this.breakOff(chat, task, 'rounds')
    return undefined
  }

  /** Posts the result as a message; packs wait for the user to look through them. */
  private deliver(chat: Chat, task: BackgroundTask, result: Result, isReviewed: boolean): void {
    const needsReview = task.reviewPacks !== undefined && !isReviewed
    addStep(task, `You said: ${result.content}`)
    const resultMessageId = this.say(chat, task, result)
    this.change(chat, task, {
      status: needsReview ? 'review' : 'ok',
      canResume: needsReview,
      totalRounds: task.progress?.round,
      resultMessageId,
      finishedAt: now(),
    })
  }

  /** A reminder whose work came to nothing still speaks up. */
  private sayReminder(chat: Chat, task: BackgroundTask): void {
    if (task.reminder) this.say(chat, task, { content: task.reminder })
  }

  private say(chat: Chat, { reminder }: BackgroundTask, result: Result): string {
    const { chats } = this.core
    const { id: messageId } = chats.add(chat, {
      role: 'assistant',
      ...result,
      origin: 'background-task',
      turnOutcome: 'complete',
      finishTime: now(),
    })
    if (reminder) {
      const preview = { text: withoutMarkdown(namedText(result.content)) || reminder, messageId }
      chats.announce({ chat, reason: 'timer-fire', preview })
    }
    return messageId
  }

  private async pauseIfAsked(chat: Chat, task: BackgroundTask, run: Run): Promise<void> {
    run.abort.signal.throwIfAborted()
    if (task.pendingControl !== 'pause') return
    this.change(chat, task, { status: 'paused', pendingControl: undefined })
    await new Promise<void>((resolve) => {
      run.goOn = resolve
      run.abort.signal.addEventListener('abort', () => resolve(), { once: true })
    })
    run.goOn = undefined
  }

  private change(chat: Chat, task: BackgroundTask, changes: Partial<BackgroundTask>): void {
    Object.assign(task, changes)
    if (!UNFINISHED.includes(task.status)) {
      // Nobody goes on with it, and they would be written with each change of the chat.
      task.steps = undefined
      // An hourly one would push out within a day what the user can still go on with.
      if (task.reminder) chat.tasks = chat.tasks?.filter(({ id }) => id !== task.id)
    }
    this.core.chats.changed(chat)
    this.core.chats.announce({ chat, reason: 'background-task' })
  }

  private find({ tasks = [] }: Chat, taskId: string): BackgroundTask {
    const task = tasks.find(({ id }) => id === taskId)
    if (task) return task
    throw new ApiError(404, 'There is no such task', 'TASK_NOT_FOUND')
  }
}

const now = () => new Date().toISOString()

const PACK_INDEX = '/_index.md'
/** Enough to tell what was done; what was read can be read again. */
const MAX_RESULT_LENGTH = 1000

const addStep = (task: BackgroundTask, step: string) => {
  task.steps = [...(task.steps ?? []), step]
}

/** Without the instructions and steps, which only the task's agent reads. */
const forDevices = ({
  instructions: _,
  steps: __,
  reminder: ___,
  ...job
}: BackgroundTask): CloudJob => job

function wordsFor({ instructions, steps }: BackgroundTask): string {
  if (!steps) return instructions
  const advice = 'You have begun this before. Go on from there, and do nothing again that is done:'
  return [instructions, advice, ...steps].join('\n\n')
}

/** Nobody reads a background task while it runs: only its step and its files count. */
class TaskProgress {
  private rounds = 0

  constructor(
    private readonly task: BackgroundTask,
    private readonly save: () => void,
  ) {}

  readonly follow = (event: TurnEventFields): void => {
    if (event.type === 'response-started') {
      this.rounds += 1
      this.show('thinking')
    } else if (event.type === 'delta') this.show('writing')
    else if (event.type === 'tool-start') this.show(event.tool.toolName)
    else if (event.type === 'tool-complete') {
      const text = toolResultText(event.tool).slice(0, MAX_RESULT_LENGTH)
      addStep(this.task, writeToolResultBlock(event.tool, text))
      this.save()
    } else if (event.type === 'artifact-upsert') {
      const { path } = event.artifact
      if (!path.endsWith(PACK_INDEX)) return
      const packs = new Set(this.task.reviewPacks).add(path.slice(0, -PACK_INDEX.length))
      this.task.reviewPacks = [...packs]
    }
  }

  private show(step: string): void {
    this.task.progress = { round: this.rounds, maxRounds: MAX_ROUNDS, step }
  }
}
