import { randomUUID } from 'node:crypto'
import { takeTurns } from '@/foundation/async/take-turns'
import { asPlainObject } from '@/foundation/values/json-values'
import type { MiniprogJobRun } from '@/miniprog/service/records'
import { ApiError } from '../../core/api-error'
import { knowingNotes } from '../calls/known-notes.mjs'
import { invalid, type ProgramCall, textParam } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { rightsOf } from '../program/agreements'
import { runJob } from './run-job'

/** Each has a thread and up to half a minute. */
const JOBS_AT_ONCE = 3
/** The last in a longer line would wait for many minutes. */
const LONGEST_LINE = 30
const KEPT_RUNS = 30
const PREVIEW_CHARS = 400

/** Work of a program that needs no page. Each run is kept for the user to look up. */
export class ProgramJobs {
  /** Of each account, so that none waits for another's programs. */
  private readonly lines = new Map<
    string,
    { takeTurn: ReturnType<typeof takeTurns>; length: number }
  >()

  constructor(private readonly calls: ProgramCalls) {
    calls.add('job.run', async (call) => {
      const params = asPlainObject(call.params.params) ?? {}
      const { value, logs } = await this.run(call, textParam(call, 'name'), params)
      return { value, logs, refresh: ['jobs'] }
    })
  }

  /** Fails with `JOB_FAILED`, or with what the program has to ask the user first. */
  async run(asked: ProgramCall, name: string, params: unknown, timerName?: string) {
    // Jobs exist only as they are now, also for a page of an older version.
    const call = { ...asked, version: undefined }
    const { program } = call
    // Without them it would break off half way.
    rightsOf(call)
    const source = program.job(name)
    if (source === undefined) throw invalid(`There is no jobs/${name}.js`)
    return this.inTurn(call.account, () => this.work(call, { name, source, params }, timerName))
  }

  private inTurn<Result>({ id }: ProgramCall['account'], job: () => Promise<Result>) {
    const line = this.lines.get(id) ?? { takeTurn: takeTurns(JOBS_AT_ONCE), length: 0 }
    this.lines.set(id, line)
    if (line.length === LONGEST_LINE) {
      throw new ApiError(429, 'Too many jobs are under way', 'RATE_LIMITED')
    }
    line.length += 1
    return line.takeTurn(job).finally(() => {
      line.length -= 1
    })
  }

  private async work(
    call: ProgramCall,
    job: { name: string; source: string; params: unknown },
    timerName?: string,
  ) {
    const { program } = call
    const startedAt = Date.now()
    const { value, error, logs } = await runJob({
      ...job,
      call: knowingNotes(async (method, asked) => {
        // A job that starts jobs would outlive its time.
        if (method === 'job.run') throw invalid("A job can't run another one")
        const answer = await this.calls.run(method, { ...call, params: asPlainObject(asked) ?? {} })
        return answer.value
      }),
    })
    // The user is asked, and the job begins again.
    if (error?.code === 'GRANT_REQUIRED' && !timerName) {
      throw new ApiError(403, error.message, error.code, { detail: error.detail })
    }
    const run: MiniprogJobRun = {
      id: randomUUID(),
      job: job.name,
      createdAt: new Date(startedAt).toISOString(),
      timerName,
      durationMs: Date.now() - startedAt,
      status: error ? 'error' : 'ok',
      error: error?.message,
      resultPreview: value == null ? undefined : JSON.stringify(value).slice(0, PREVIEW_CHARS),
      logs,
    }
    program.record.jobRuns = [run, ...program.record.jobRuns].slice(0, KEPT_RUNS)
    program.save()
    if (error) throw new ApiError(422, error.message, 'JOB_FAILED', { detail: { logs } })
    return { value, logs }
  }
}
