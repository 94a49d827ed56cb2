import { isDeepStrictEqual } from 'node:util'
import { Script } from 'node:vm'
import { errorText } from '@/foundation/async/error-text'
import { asList, asPlainObject, asText, isRecord, parseJson } from '@/foundation/values/json-values'
import type { MiniprogTestReport } from '@/miniprog/service/records'
import { dataFolderInMemory } from '../calls/data-folder'
import { invalid, type ProgramCall } from '../calls/program-call'
import type { ProgramCalls } from '../calls/program-calls'
import { runJob } from '../jobs/run-job'
import { PROGRAMS, type Program } from '../program/program-store'

type Step = MiniprogTestReport['results'][number]['steps'][number]
type TestContext = Pick<ProgramCall, 'account' | 'tz' | 'language'>

/** What is wrong with the program's files, as far as they tell without running. */
export function validateProgram(program: Program): MiniprogTestReport['validation'] {
  const { manifest, warnings } = program
  const errors = [...program.errors]
  for (const page of manifest.pages) errors.push(...scriptErrors(program.page(page) ?? '', page))
  return { ok: errors.length === 0, errors, warnings }
}

function scriptErrors(html: string, page: string): string[] {
  return [...html.matchAll(/<script>(.*?)<\/script>/gs)].flatMap(([, code = '']) => {
    try {
      // Read, never run.
      new Script(code)
      return []
    } catch (error) {
      return [`pages/${page}.html: ${errorText(error)}`]
    }
  })
}

/** Runs the program's tests on data of their own; nothing else of the account is within reach. */
export async function testProgram(
  program: Program,
  calls: ProgramCalls,
  context: TestContext,
): Promise<MiniprogTestReport> {
  const folder = `${PROGRAMS}/${program.pkg}/tests`
  const files = program.files.list(folder).map(({ path }) => path.slice(folder.length + 1))
  const results: MiniprogTestReport['results'] = []
  for (const file of files.filter((name) => name.endsWith('.json'))) {
    const test = asPlainObject(parseJson(program.files.readText(`${folder}/${file}`) ?? ''))
    const name = asText(test?.name) ?? file
    if (!test) {
      results.push({ file, name, passed: false, error: 'This file holds no test', steps: [] })
      continue
    }
    const steps = await runSteps(test, program, calls, context)
    results.push({ file, name, passed: steps.every(({ ok }) => ok), steps })
  }
  return { validation: validateProgram(program), results }
}

async function runSteps(
  test: Record<string, unknown>,
  program: Program,
  calls: ProgramCalls,
  context: TestContext,
): Promise<Step[]> {
  const steps: Step[] = []
  const page = asText(test.page)
  if (page !== undefined) {
    const content = program.page(page)
    const [message] =
      content === undefined ? [`There is no page ${page}`] : scriptErrors(content, page)
    steps.push({ index: -1, kind: 'page', ok: !message, message })
  }
  const data = dataFolderInMemory(
    Object.entries(asPlainObject(test.data) ?? {}).map(([name, value]) => [
      name,
      typeof value === 'string' ? value : JSON.stringify(value),
    ]),
  )
  const call = async (method: string, params: unknown) => {
    if (!method.startsWith('data.')) throw invalid(`Tests can't call ${method}`)
    const asked = { ...context, program, data, params: asPlainObject(params) ?? {} }
    return (await calls.run(method, asked)).value
  }

  for (const [index, step] of asList(test.steps).entries()) {
    const { call: method, job, with: params, expect } = asPlainObject(step) ?? {}
    const kind = job === undefined ? 'call' : 'job'
    try {
      const value =
        job === undefined
          ? await call(String(method), params)
          : await runTestedJob(program, String(job), params, call)
      const ok = expect === undefined || holds(value, expect)
      const message = ok ? undefined : `got ${JSON.stringify(value)}`
      steps.push({ index, kind, ok, message })
    } catch (error) {
      steps.push({ index, kind, ok: false, message: errorText(error) })
    }
  }
  return steps
}

async function runTestedJob(
  program: Program,
  name: string,
  params: unknown,
  call: (method: string, params: unknown) => Promise<unknown>,
): Promise<unknown> {
  const source = program.job(name)
  if (source === undefined) throw invalid(`There is no jobs/${name}.js`)
  const { value, error } = await runJob({ name, source, params: params ?? {}, call })
  if (error) throw new Error(error.message)
  return value
}

/** An expected object may leave members out. */
function holds(value: unknown, expected: unknown): boolean {
  if (!isRecord(expected) || !isRecord(value)) return isDeepStrictEqual(value, expected)
  return Object.entries(expected).every(([name, member]) => holds(value[name], member))
}
