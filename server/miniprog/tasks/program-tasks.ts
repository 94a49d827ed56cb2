import { randomUUID } from 'node:crypto'
import { stripThinking } from '@/engine/reply/thinking-text'
import type { ReceivedAskRequest } from '@/foundation/records/ask-user-questions'
import { finiteNumber, nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { MiniprogCallResult, MiniprogTaskRun } from '@/miniprog/service/records'
import { isTaskOver } from '@/miniprog/service/task-order'
import type { Account } from '../../account/accounts'
import { isPrivateTool } from '../../agent/agent-tool'
import type { Turn } from '../../agent/turn'
import type { Chat } from '../../chats/record'
import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { type ProgramCall, textParam } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { requireCapability } from '../program/agreements'
import { textIn } from '../program/program-manifest'

const KEPT_RUNS = 100
const MOST_AT_ONCE = 3
const USUAL_BUDGET = { maxSteps: 8, maxMinutes: 10 }
const LARGEST_BUDGET = { maxSteps: 50, maxMinutes: 60 }
const MORE_BUDGET = { addSteps: 8, addMinutes: 10 }
const LOOK_AGAIN_MS = 1_000

interface StoredRun extends MiniprogTaskRun {
  pkg: string
  sessionId: string
  budget: NonNullable<MiniprogTaskRun['budget']>
  /** A name that the program gave the run, to find it again. */
  key?: string
  /** Goes up with every change, so that a page hears of each one once. */
  changes: number
}

/** The one that works for the program; the user has to choose it. */
export function requireOrbel(caller: Pick<ProgramCall, 'program' | 'version'>): string {
  requireCapability(caller, 'task')
  const { orbelId } = caller.program.record
  if (orbelId) return orbelId
  throw new ApiError(409, 'Choose an executing orbel first', 'ORBEL_REQUIRED')
}

/** Longer work of agents for mini programs, each with a budget and a conversation of its own. */
export class ProgramTasks {
  constructor(
    private readonly core: Pick<ServerCore, 'accounts' | 'chats' | 'state' | 'toolRules' | 'turns'>,
    calls: ProgramCalls,
  ) {
    // The program reads what its agent answers: that must not get at more than the program itself.
    core.toolRules.push((toolName, chat) => !isPrivateTool(toolName) || !isTaskChat(chat))
    calls.add('task.run', (call) => this.answer(this.start(call)))
    calls.add('task.wait', ({ account, params }) =>
      this.answer(this.get(account, textParam({ params }, 'runId')), Number(params.seen)),
    )
    for (const { id } of core.accounts.all()) this.markBrokenOff(id)
  }

  list(account: Account, pkg: string): StoredRun[] {
    return this.recordOf(account.id).value.filter((run) => run.pkg === pkg)
  }

  get(account: Account, runId: string): StoredRun {
    const run = this.recordOf(account.id).value.find((known) => known.runId === runId)
    if (run) return run
    throw new ApiError(404, 'There is no such task', 'NOT_FOUND')
  }

  start(call: ProgramCall, origin?: string): StoredRun {
    const { account, program, params, language } = call
    const orbelId = requireOrbel(call)
    const goal = textParam(call, 'goal')
    const exclusive = nonEmptyTrimmed(params.exclusive)
    const running = this.list(account, program.pkg).filter((run) => !isTaskOver(run))
    const same = exclusive && running.find((run) => run.exclusive === exclusive)
    if (same) return same
    if (running.length >= MOST_AT_ONCE) {
      throw new ApiError(429, 'This program has enough tasks under way', 'RATE_LIMITED')
    }
    const title = `${textIn(language, program.manifest.name)} · ${goal}`.slice(0, 80)
    const chat = this.core.chats.create(account.id, { title, orbelId, unlisted: true })
    const recipe = nonEmptyTrimmed(params.recipe)
    const run: StoredRun = {
      runId: randomUUID(),
      pkg: program.pkg,
      status: 'running',
      origin,
      createdAt: new Date().toISOString(),
      goal,
      budget: {
        maxSteps: within(params.maxSteps, 'maxSteps'),
        maxMinutes: within(params.maxMinutes, 'maxMinutes'),
      },
      steps: 0,
      continues: 0,
      recipe: recipe ? { name: recipe } : undefined,
      sessionId: chat.id,
      exclusive,
      key: nonEmptyTrimmed(params.key),
      changes: 0,
    }
    const record = this.recordOf(account.id)
    record.value.unshift(run)
    record.value.splice(KEPT_RUNS)
    record.save()
    this.begin(account, run, chat, goal)
    return run
  }

  cancel(account: Account, run: StoredRun): void {
    if (isTaskOver(run)) return
    this.change(account, run, { status: 'cancelled', paused: undefined, pending: undefined })
    const chat = this.chatOf(account, run)
    if (chat) this.core.turns.of(chat)?.stop('stopped')
  }

  /** The user's answer to a run that has used up its budget or was interrupted. */
  resume(account: Account, run: StoredRun, decision: string): void {
    const { paused, budget, goal, continues = 0 } = run
    if (!paused) throw new ApiError(409, "This task isn't paused", 'INVALID_ARGUMENT')
    if (decision !== 'continue') {
      this.cancel(account, run)
      return
    }
    this.change(account, run, {
      paused: undefined,
      continues: continues + 1,
      budget: {
        maxSteps: budget.maxSteps + paused.addSteps,
        maxMinutes: budget.maxMinutes + paused.addMinutes,
      },
    })
    const chat = this.core.chats.get(account.id, run.sessionId)
    this.begin(account, run, chat, `Continue, and come to a result: ${goal}`)
  }

  /** The program is gone, and with it all that it had begun. */
  removeAll(account: Account, pkg: string): void {
    for (const run of this.list(account, pkg)) this.cancel(account, run)
    this.clear(account, pkg)
  }

  /** Forgets what is over; tells how many runs went and how many are still under way. */
  clear(account: Account, pkg: string): { runs: number; kept: number } {
    const record = this.recordOf(account.id)
    const own = record.value.filter((run) => run.pkg === pkg)
    const gone = own.filter(isTaskOver)
    for (const run of gone) {
      const chat = this.chatOf(account, run)
      if (chat) this.core.chats.remove(chat)
    }
    record.value.splice(0, Infinity, ...record.value.filter((run) => !gone.includes(run)))
    record.save()
    return { runs: gone.length, kept: own.length - gone.length }
  }

  /** What the page hears now, and when it should ask again. */
  private answer(run: StoredRun, seen = -1): MiniprogCallResult {
    const { runId, status, summary, error, changes } = run
    const value = { runId, status, summary, error }
    const news = changes === seen ? {} : { event: value, refresh: ['tasks'] }
    if (isTaskOver(run)) return { ...news, value }
    return {
      ...news,
      follow: { method: 'task.wait', params: { runId, seen: changes }, afterMs: LOOK_AGAIN_MS },
    }
  }

  private begin(account: Account, run: StoredRun, chat: Chat, text: string): void {
    this.work(account, run, chat, text).catch((error) => {
      console.error('A task of a mini program failed:', error)
      this.change(account, run, { status: 'failed', error: 'The server made a mistake.' })
    })
  }

  private async work(account: Account, run: StoredRun, chat: Chat, text: string): Promise<void> {
    const { chats, turns } = this.core
    const { continues } = run
    // The user may answer a paused run before the agent has put down its work.
    await turns.end(chat, 'interrupted')
    if (isTaskOver(run)) return
    const question = chats.add(chat, { role: 'user', content: text })
    const turn = turns.start(account, chat, { question })
    const minutes = run.budget.maxMinutes
    const timer = setTimeout(() => this.pause(account, run, turn, 'time'), minutes * 60_000)
    try {
      await this.follow(account, run, turn)
      await turn.finished
    } finally {
      clearTimeout(timer)
    }
    if (run.paused || isTaskOver(run) || run.continues !== continues) return
    const { turnOutcome, content } = turn.reply
    if (turnOutcome === 'complete') {
      this.change(account, run, { status: 'succeeded', summary: stripThinking(content).trim() })
    } else if (turnOutcome === 'error') {
      this.change(account, run, { status: 'failed', error: 'The agent could not finish.' })
    } else this.change(account, run, { status: 'cancelled' })
  }

  private async follow(account: Account, run: StoredRun, turn: Turn): Promise<void> {
    const change = (changes: Partial<StoredRun>) => this.change(account, run, changes)
    for await (const event of turn.follow(0, new AbortController().signal)) {
      if (event.type === 'tool-start') {
        if (run.steps >= run.budget.maxSteps) return this.pause(account, run, turn, 'steps')
        change({ steps: run.steps + 1, progress: event.tool.summary ?? event.tool.toolName })
      } else if (event.type === 'ask-user') {
        change({ status: 'waiting_user', pending: pendingOf(event.request) })
      } else if (event.type === 'ask-user-resolved' && !isTaskOver(run)) {
        change({ status: 'running', pending: undefined })
      }
    }
  }

  private pause(
    account: Account,
    run: StoredRun,
    turn: Turn,
    reason: NonNullable<MiniprogTaskRun['paused']>['reason'],
  ): void {
    if (isTaskOver(run)) return
    this.change(account, run, {
      status: 'running',
      pending: undefined,
      paused: { reason, ...MORE_BUDGET },
    })
    turn.stop('interrupted')
  }

  /** Those that ran when the server ended. */
  private markBrokenOff(accountId: string): void {
    const record = this.recordOf(accountId)
    for (const run of record.value) {
      if (isTaskOver(run) || run.paused) continue
      Object.assign(run, {
        status: 'running',
        pending: undefined,
        paused: { reason: 'interrupted', ...MORE_BUDGET },
      })
      record.save()
    }
  }

  /** The user may have deleted it. */
  private chatOf(account: Account, { sessionId }: StoredRun): Chat | undefined {
    return this.core.chats.all(account.id).find(({ id }) => id === sessionId)
  }

  private change(account: Account, run: StoredRun, changes: Partial<StoredRun>): void {
    Object.assign(run, changes, { changes: run.changes + 1 })
    this.recordOf(account.id).save()
  }

  private recordOf(accountId: string) {
    return this.core.state.record<StoredRun[]>(`${accountId}/miniprog-tasks`, () => [])
  }
}

/** Also that of a run that is no longer kept: its agent may still be at work. Messengers have a lane. */
const isTaskChat = ({ unlisted, lane }: Chat) => unlisted === true && !lane

/** The computer is taken over in the conversation, so that is where its question is answered. */
function pendingOf({ id, questions, handoff }: ReceivedAskRequest): StoredRun['pending'] {
  if (!handoff) return { id, kind: 'ask', questions }
  const { reason, instructions } = handoff
  return { id, kind: 'handoff', handoff: { reason, instructions } }
}

/** What a program asks for, within what any of them can have. */
function within(wanted: unknown, name: keyof typeof USUAL_BUDGET): number {
  const number = finiteNumber(wanted) ?? USUAL_BUDGET[name]
  return Math.min(LARGEST_BUDGET[name], Math.max(1, Math.round(number)))
}
