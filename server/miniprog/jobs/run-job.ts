import { Worker } from 'node:worker_threads'
import { ApiError } from '../../core/api-error'

const TIME_LIMIT_MS = 30_000

interface JobTask {
  name: string
  source: string
  params: unknown
  /** Answers what the job asks for. */
  call: (method: string, params: unknown) => Promise<unknown>
  timeLimitMs?: number
}

interface JobFailure {
  message: string
  code?: string
  detail?: unknown
}

interface JobOutcome {
  value?: unknown
  error?: JobFailure
  logs: string[]
}

interface WorkerMessage {
  log?: string
  call?: { id: number; method: string; params: unknown }
  value?: unknown
  error?: JobFailure
}

/** Runs the script of a program apart from everything: it has what `call` gives it, and little time. */
export async function runJob({
  name,
  source,
  params,
  call,
  timeLimitMs = TIME_LIMIT_MS,
}: JobTask): Promise<JobOutcome> {
  const logs: string[] = []
  const worker = new Worker(new URL('./job-worker.mjs', import.meta.url), {
    workerData: { name, source, params, timeLimitMs },
    // Nothing of this process is for the job.
    execArgv: [],
    env: {},
    resourceLimits: { maxOldGenerationSizeMb: 128 },
  })
  let timer: NodeJS.Timeout | undefined
  try {
    const outcome = await new Promise<Omit<JobOutcome, 'logs'>>((resolve, reject) => {
      const giveUp = () => resolve({ error: { message: 'The job took too long.' } })
      timer = setTimeout(giveUp, timeLimitMs + 2_000)
      worker.on('error', reject)
      worker.on('exit', () => resolve({ error: { message: 'The job broke off.' } }))
      worker.on('message', async ({ log, call: asked, value, error }: WorkerMessage) => {
        if (log !== undefined) logs.push(log)
        if (value !== undefined) resolve({ value })
        if (error) resolve({ error })
        if (!asked) return
        const answer = await answerTo(call(asked.method, asked.params))
        worker.postMessage({ id: asked.id, answer })
      })
    })
    return { ...outcome, logs }
  } finally {
    clearTimeout(timer)
    await worker.terminate()
  }
}

/** As JSON. */
async function answerTo(asked: Promise<unknown>): Promise<string> {
  const failed = (error: JobFailure) => JSON.stringify({ error })
  try {
    return JSON.stringify({ value: (await asked) ?? null })
  } catch (error) {
    if (!(error instanceof ApiError)) {
      console.error('A job asked for something that failed:', error)
      return failed({ message: 'The server made a mistake.' })
    }
    const { message, code, details } = error
    return failed({ message, code, detail: details.detail })
  }
}
