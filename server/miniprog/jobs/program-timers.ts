import { Cron } from 'croner'
import { nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import type { MiniprogTimer } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import type { ServerCore } from '../../core/server-core'
import { dataFolderIn } from '../calls/data-folder'
import { invalid, type ProgramCall, textParam } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { isAgreedTo, requireCapability } from '../program/agreements'
import { PROGRAM_DATA, type Program, type ProgramStore } from '../program/program-store'
import { requireOrbel } from '../tasks/program-tasks'

const MAX_TIMERS = 20
/** Nobody's program may keep the server busy. */
const SHORTEST_PAUSE_MS = 5 * 60_000
const LOOK_EVERY_MS = 20_000

interface TimerWork {
  job: (call: ProgramCall, timer: MiniprogTimer) => Promise<unknown>
  task: (call: ProgramCall, timer: MiniprogTimer) => Promise<unknown>
}

/** What programs do by themselves at set times, while the server runs. */
export class ProgramTimers {
  /** The programs with a timer that runs. */
  private readonly busy = new Set<Program['record']>()

  constructor(
    private readonly core: Pick<ServerCore, 'accounts' | 'state'>,
    private readonly programs: ProgramStore,
    calls: ProgramCalls,
    private readonly work: TimerWork,
  ) {
    calls.add('timer.set', (call) => ({
      value: this.set(call, { tz: call.tz, ...call.params }),
      refresh: ['timers'],
    }))
    calls.add('timer.remove', (call) => {
      this.remove(call.program, textParam(call, 'name').trim())
      return { value: null, refresh: ['timers'] }
    })
    core.state.repeat(LOOK_EVERY_MS, () => this.runDue())
  }

  set(
    caller: Pick<ProgramCall, 'program' | 'version'>,
    wanted: Record<string, unknown>,
  ): MiniprogTimer {
    requireCapability(caller, 'timer')
    const { program } = caller
    const { record } = program
    const name = nonEmptyTrimmed(wanted.name)
    const cron = nonEmptyTrimmed(wanted.cron) ?? ''
    const tz = nonEmptyTrimmed(wanted.tz) ?? 'UTC'
    const job = nonEmptyTrimmed(wanted.job)
    const goal = nonEmptyTrimmed(wanted.goal)
    const kind = oneOf(wanted.kind, ['job', 'task']) ?? (job ? 'job' : 'task')
    if (!name) throw invalid('"name" is missing')
    if (kind === 'job' ? !job || program.job(job) === undefined : !goal) {
      throw invalid(kind === 'job' ? '"job" must name a file in jobs/' : '"goal" is missing')
    }
    // When it comes due, nobody is there to choose one.
    if (kind === 'task') requireOrbel(caller)
    const others = record.timers.filter((timer) => timer.name !== name)
    if (others.length >= MAX_TIMERS) throw invalid(`A program can have ${MAX_TIMERS} timers`)
    checkSchedule(cron, tz)
    const timer = { name, cron, tz, kind, job, goal, nextRunAt: nextRun(cron, tz) }
    record.timers = [...others, timer]
    program.save()
    return timer
  }

  /** One that is gone already, by the user's hand, is no failure: the program's own switch would stay on. */
  remove(program: Program, name: string): void {
    const { record } = program
    record.timers = record.timers.filter((timer) => timer.name !== name)
    program.save()
  }

  async runDue(now = Date.now()): Promise<void> {
    const programs = this.core.accounts
      .all()
      .flatMap((account) =>
        this.programs.known(account.id).map((program) => ({ account, program })),
      )
    await Promise.all(programs.map(({ account, program }) => this.runDueOf(account, program, now)))
  }

  /** One after the other. Those of other programs go on beside them. */
  private async runDueOf(account: Account, { pkg, record }: Program, now: number): Promise<void> {
    if (this.busy.has(record)) return
    this.busy.add(record)
    const isDue = ({ nextRunAt }: MiniprogTimer) => nextRunAt && Date.parse(nextRunAt) <= now
    try {
      for (const timer of record.timers.filter(isDue)) {
        // The one before may have taken a while.
        const program = this.programs.find(account.id, pkg)
        if (!program?.record.timers.includes(timer)) continue
        // A new version may have to ask the user first. What is due waits for the answer.
        if (isAgreedTo(program)) await this.run(account, program, timer)
      }
    } finally {
      this.busy.delete(record)
    }
  }

  private async run(account: Account, program: Program, timer: MiniprogTimer): Promise<void> {
    const call: ProgramCall = {
      account,
      program,
      data: dataFolderIn(program.files, `${PROGRAM_DATA}/${program.pkg}`),
      params: {},
      tz: timer.tz,
      language: 'en',
    }
    timer.nextRunAt = nextRun(timer.cron, timer.tz)
    timer.lastRunAt = new Date().toISOString()
    try {
      requireCapability(call, 'timer')
      await this.work[timer.kind](call, timer)
      timer.lastStatus = timer.kind === 'job' ? 'ok' : 'queued'
      timer.lastError = null
    } catch (error) {
      timer.lastStatus = timer.kind === 'job' ? 'error' : 'failed'
      timer.lastError = (error as Error).message
    }
    program.save()
  }
}

/** A schedule is for example "0 20 * * 0" in a zone, or one date. */
function checkSchedule(cron: string, tz: string): void {
  let upcoming: Date[]
  try {
    upcoming = upcomingRuns(cron, tz)
  } catch (error) {
    throw invalid(`"cron" or "tz" is wrong: ${(error as Error).message}`)
  }
  const [first, second] = upcoming
  if (!first) throw invalid('The schedule never comes due')
  if (second && second.getTime() - first.getTime() < SHORTEST_PAUSE_MS) {
    throw invalid('There must be 5 minutes between two runs')
  }
}

/** Told the time, it leaves out what is due this very second. */
const upcomingRuns = (cron: string, timezone: string) =>
  new Cron(cron, { timezone, paused: true }).nextRuns(2, new Date())

/** Null when the last run was the only one. */
const nextRun = (cron: string, tz: string): string | null =>
  upcomingRuns(cron, tz)[0]?.toISOString() ?? null
