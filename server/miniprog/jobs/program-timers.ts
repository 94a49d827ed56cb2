import { Cron } from 'croner'
import { asText, nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import type { MiniprogTimer } from '@/miniprog/service/records'
import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { dataFolderIn } from '../calls/data-folder'
import { invalid, type ProgramCall } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { requireCapability } from '../program/capabilities'
import { PROGRAM_DATA, type Program, type ProgramStore } from '../program/program-store'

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
  constructor(
    private readonly core: Pick<ServerCore, 'accounts' | 'state'>,
    private readonly programs: ProgramStore,
    calls: ProgramCalls,
    private readonly work: TimerWork,
  ) {
    calls.add('timer.set', ({ program, params, tz }) => ({
      value: this.set(program, { tz, ...params }),
      refresh: ['timers'],
    }))
    calls.add('timer.remove', ({ program, params }) => {
      this.remove(program, asText(params.name) ?? '')
      return { value: null, refresh: ['timers'] }
    })
    core.state.repeat(LOOK_EVERY_MS, () => void this.runDue())
  }

  set(program: Program, wanted: Record<string, unknown>): MiniprogTimer {
    requireCapability(program, 'timer')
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
    const others = record.timers.filter((timer) => timer.name !== name)
    if (others.length >= MAX_TIMERS) throw invalid(`A program can have ${MAX_TIMERS} timers`)
    const timer = { name, cron, tz, kind, job, goal, nextRunAt: nextRun(cron, tz) }
    record.timers = [...others, timer]
    program.save()
    return timer
  }

  remove(program: Program, name: string): void {
    const { record } = program
    if (!record.timers.some((timer) => timer.name === name)) {
      throw new ApiError(404, `There is no timer "${name}"`, 'NOT_FOUND')
    }
    record.timers = record.timers.filter((timer) => timer.name !== name)
    program.save()
  }

  async runDue(now = Date.now()): Promise<void> {
    for (const account of this.core.accounts.all()) {
      for (const program of this.programs.known(account.id)) {
        const due = program.record.timers.filter(
          ({ nextRunAt }) => nextRunAt && Date.parse(nextRunAt) <= now,
        )
        for (const timer of due) {
          // First, so that a slow run doesn't begin twice.
          timer.nextRunAt = nextRun(timer.cron, timer.tz)
          const call: ProgramCall = {
            account,
            program,
            data: dataFolderIn(program.files, `${PROGRAM_DATA}/${program.pkg}`),
            params: {},
            tz: timer.tz,
            language: 'en',
          }
          await this.run(call, timer)
        }
      }
    }
  }

  private async run(call: ProgramCall, timer: MiniprogTimer): Promise<void> {
    timer.lastRunAt = new Date().toISOString()
    try {
      requireCapability(call.program, 'timer')
      await this.work[timer.kind](call, timer)
      timer.lastStatus = timer.kind === 'job' ? 'ok' : 'queued'
      timer.lastError = null
    } catch (error) {
      timer.lastStatus = timer.kind === 'job' ? 'error' : 'failed'
      timer.lastError = (error as Error).message
    }
    call.program.save()
  }
}

/** When a schedule is due next, for example "0 20 * * 0" in a zone. */
function nextRun(cron: string, timezone: string): string {
  const upcoming = readSchedule(cron, timezone)
  const [first, second] = upcoming
  if (!first) throw invalid('The schedule never comes due')
  if (second && second.getTime() - first.getTime() < SHORTEST_PAUSE_MS) {
    throw invalid('There must be 5 minutes between two runs')
  }
  return first.toISOString()
}

function readSchedule(cron: string, timezone: string): Date[] {
  try {
    return new Cron(cron, { timezone, paused: true }).nextRuns(2)
  } catch (error) {
    throw invalid(`"cron" or "tz" is wrong: ${(error as Error).message}`)
  }
}
