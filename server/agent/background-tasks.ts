import { randomUUID } from 'node:crypto'
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { stripThinking } from '@/engine/reply/thinking-text'
import type { ToolExecution } from '@/foundation/records/chat-records'
import type { Account } from '../account/accounts'
import type { BackgroundTask, Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type AgentTool, toolsFor } from './agent-tool'
import { MAX_ROUNDS, runAgent } from './run-agent'
import { systemPrompt } from './system-prompt'

const MAX_RECENT = 10
const RUNNING = ['queued', 'running']
const UNFINISHED = [...RUNNING, 'paused', 'incomplete', 'review']

interface Run {
  abort: AbortController
  /** Set while the task is paused; calling it lets the task go on. */
  goOn?: () => void
}

/** Work of an agent that goes on after its reply. The result comes as a message of its own. */
export class BackgroundTasks {
  private readonly runs = new Map<string, Run>()

  constructor(private readonly core: ServerCore) {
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
      const task: BackgroundTask = {
        id: randomUUID(),
        kind: 'agent',
        summary,
        instructions: requiredText(args, 'instructions'),
        status: 'queued',
        createdAt: new Date().toISOString(),
      }
      chat.tasks = [...(chat.tasks ?? []), task]
      void this.run(account, chat, task)
      return { text: `Started task ${task.id}`, summary }
    },
  }

  activityOf({ tasks = [] }: Chat): Pick<CloudAgentActivity, 'backgroundJobs' | 'recentJobs'> {
    const shown = tasks.map(({ instructions: _, steps: __, ...job }) => job)
    return {
      backgroundJobs: shown.filter(({ status }) => RUNNING.includes(status)),
      recentJobs: shown.filter(({ status }) => !RUNNING.includes(status)).slice(-MAX_RECENT),
    }
  }

  control(account: Account, chat: Chat, taskId: string, action: string): BackgroundTask {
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
    return task
  }

  /** Goes on with a task that broke off or waits for the user's review. */
  resume(account: Account, chat: Chat, taskId: string, note?: string): BackgroundTask {
    const task = this.find(chat, taskId)
    if (!task.canResume) throw new ApiError(409, "This task can't go on")
    this.change(chat, task, {
      ...(note && { steps: [...(task.steps ?? []), note] }),
      canResume: false,
      reviewPacks: undefined,
      finishedAt: undefined,
    })
    void this.run(account, chat, task, true)
    return task
  }

  /** Tasks that ran when the server ended. */
  markBrokenOff(chat: Chat): void {
    for (const task of chat.tasks ?? []) {
      if (!RUNNING.includes(task.status)) continue
      this.change(chat, task, { status: 'incomplete', stopReason: 'restart', canResume: true })
    }
  }

  private async run(account: Account, chat: Chat, task: BackgroundTask, isReviewed = false) {
    const run: Run = { abort: new AbortController() }
    this.runs.set(task.id, run)
    this.change(chat, task, { status: 'running', startedAt: now() })
    const progress = new TaskProgress(task, () => this.core.chats.changed(chat))
    try {
      const result = await this.work(account, chat, task, run, progress)
      if (result !== undefined) this.deliver(chat, task, result, progress, isReviewed)
    } catch (error) {
      const errorLabel = (error as Error).message
      this.change(chat, task, { status: 'failed', errorLabel, finishedAt: now() })
    } finally {
      this.runs.delete(task.id)
    }
  }

  /** What the agent says in the end; nothing when the task was cancelled. */
  private async work(
    account: Account,
    chat: Chat,
    task: BackgroundTask,
    run: Run,
    progress: TaskProgress,
  ): Promise<string | undefined> {
    const { model } = this.core
    const { outcome, error, content } = await runAgent({
      model,
      messages: [
        { role: 'system', content: systemPrompt(chat, this.core) },
        { role: 'user', content: wordsFor(task) },
      ],
      tools: toolsFor(chat, this.core).filter((tool) => tool !== this.tool),
      context: { account, chat, tell: progress.follow, signal: run.abort.signal },
      ids: { turnId: task.id, streamId: task.id, sessionId: chat.id, messageId: '' },
      // Nobody reads along: only what it says last is the result.
      narrationPolicy: 'discard',
      beforeAnswer: () => this.pauseIfAsked(chat, task, run),
    })
    if (outcome === 'error') throw new Error(error)
    return outcome === 'complete' ? stripThinking(content) : undefined
  }

  /** Posts the result as a message; packs wait for the user to look through them. */
  private deliver(
    chat: Chat,
    task: BackgroundTask,
    content: string,
    { packs, rounds }: TaskProgress,
    isReviewed: boolean,
  ): void {
    const needsReview = packs.length > 0 && !isReviewed
    if (needsReview) task.steps = [...(task.steps ?? []), content]
    const result = this.core.chats.add(chat, {
      role: 'assistant',
      content,
      origin: 'background-task',
      turnOutcome: 'complete',
      finishTime: now(),
    })
    this.change(chat, task, {
      status: needsReview ? 'review' : 'ok',
      canResume: needsReview,
      reviewPacks: needsReview ? packs : undefined,
      totalRounds: rounds,
      resultMessageId: result.id,
      finishedAt: now(),
    })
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
const MAX_STEP_LENGTH = 1000

/** One that goes on knows what it has done already. */
function wordsFor({ instructions, steps }: BackgroundTask): string {
  if (!steps) return instructions
  const advice = 'You have begun this before. Go on from there, and do nothing again that is done:'
  return [instructions, advice, ...steps].join('\n\n')
}

/** Nobody reads a background task while it runs: only its step and its files count. */
class TaskProgress {
  rounds = 0
  /** The folders of files that the user is to look through. */
  readonly packs: string[] = []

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
    else if (event.type === 'tool-complete') this.note(event.tool)
    else if (event.type === 'artifact-upsert') {
      const { path } = event.artifact
      if (path.endsWith(PACK_INDEX)) this.packs.push(path.slice(0, -PACK_INDEX.length))
    }
  }

  private note({ toolName, result, error }: ToolExecution): void {
    const outcome = (error ?? result ?? '').slice(0, MAX_STEP_LENGTH)
    this.task.steps = [...(this.task.steps ?? []), `${toolName}: ${outcome}`]
    this.save()
  }

  private show(step: string): void {
    this.task.progress = { round: this.rounds, maxRounds: MAX_ROUNDS, step }
  }
}
