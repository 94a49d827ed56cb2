import { asList, asText, type JsonObject } from '@/foundation/values/json-values'
import { isServerOutdated, MiniprogClientError } from '../service/client-error'
import type { MiniprogCallResult, ProgramVersion, VaultAccess } from '../service/records'

const MINIPROG_FOLLOW_MAX_DELAY_MS = 15_000
const MINIPROG_FOLLOW_RETRY_LIMIT = 5

/** Another try would bring the same answer. */
const MINIPROG_FATAL_CODES = [
  'NOT_FOUND',
  'INVALID_ARGUMENT',
  'PERMISSION_DENIED',
  'UNKNOWN_METHOD',
  'AUTH_EXPIRED',
  'AUTH_INVALID',
  'AUTH_MISSING',
  'AUTH_INACTIVE',
]

/** What a call needs of the program that it belongs to. */
export interface CallSurroundings {
  call: (method: string, params: unknown, version: ProgramVersion) => Promise<MiniprogCallResult>
  /** Undefined when the page has gone meanwhile. */
  askForFolder: (path: string, access: VaultAccess) => Promise<boolean | undefined>
  grant: (path: string, access: VaultAccess) => Promise<void>
  log: (line: string) => void
  refresh: (lists: string[]) => void
  openTab: (tab: 'tasks' | 'settings') => void
  /** The user has to choose who does the work. */
  onOrbelRequired: () => void
  serverOutdatedText: () => string
}

/** The page that has called; it may be gone before the answer comes. */
interface CallingPage {
  /** It has the rights of this one, also once there are others. */
  version: ProgramVersion
  isThere: () => boolean
  emit: (event: unknown) => void
}

/** Thrown where nobody waits for an answer any more. */
export class CallAbandoned extends Error {}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Hands a page's call to the service, and stays with it until the whole answer is there. */
export async function forwardBridgeCall(
  method: string,
  params: JsonObject,
  page: CallingPage,
  around: CallSurroundings,
): Promise<unknown> {
  let result = await callMiniprogService(method, params, page, around)
  if (method === 'job.run') logJob(asList(result.logs), params, around)
  if (method === 'task.run') around.openTab('tasks')
  for (;;) {
    if (result.refresh?.length) around.refresh(result.refresh)
    if (result.event !== undefined) page.emit(result.event)
    if (!result.follow) return result.value
    result = await followUp(result.follow, page, around)
  }
}

async function followUp(
  { method, params, afterMs }: NonNullable<MiniprogCallResult['follow']>,
  page: CallingPage,
  around: CallSurroundings,
): Promise<MiniprogCallResult> {
  for (let failures = 0; ; failures++) {
    await wait(
      failures === 0 ? afterMs : Math.min(afterMs * 2 ** failures, MINIPROG_FOLLOW_MAX_DELAY_MS),
    )
    if (!page.isThere()) throw new CallAbandoned()
    try {
      return await callMiniprogService(method, params ?? {}, page, around)
    } catch (error) {
      const isFatal =
        error instanceof MiniprogClientError && MINIPROG_FATAL_CODES.includes(error.code)
      if (isFatal || failures === MINIPROG_FOLLOW_RETRY_LIMIT || error instanceof CallAbandoned)
        throw error
    }
  }
}

async function callMiniprogService(
  method: string,
  params: unknown,
  page: CallingPage,
  around: CallSurroundings,
  mayAsk = true,
): Promise<MiniprogCallResult> {
  try {
    return await around.call(method, params, page.version)
  } catch (error) {
    if (!(error instanceof MiniprogClientError)) throw error
    if (isServerOutdated(error)) {
      throw new MiniprogClientError(around.serverOutdatedText(), { code: 'SERVER_OUTDATED' })
    }
    if (error.code === 'JOB_FAILED') {
      logJob(asList(error.detail?.logs), params, around)
      around.refresh(['jobs'])
    }
    // The user is asked for nothing on behalf of a page that has gone meanwhile.
    if (!page.isThere()) throw new CallAbandoned()
    if (error.code === 'ORBEL_REQUIRED') around.onOrbelRequired()
    if (error.code !== 'GRANT_REQUIRED' || !mayAsk) throw error

    const path = asText(error.detail?.path) ?? ''
    const access = error.detail?.access === 'write' ? 'write' : 'read'
    const isAllowed = await around.askForFolder(path, access)
    if (isAllowed === undefined || !page.isThere()) throw new CallAbandoned()
    if (!isAllowed) {
      const text = `The user denied access to ${path}/.`
      throw new MiniprogClientError(text, { code: 'PERMISSION_DENIED' })
    }
    await around.grant(path, access)
    return callMiniprogService(method, params, page, around, false)
  }
}

function logJob(lines: unknown[], params: unknown, { log }: CallSurroundings): void {
  const name = (params as JsonObject | undefined)?.name
  for (const line of lines) log(`[jobs/${name}] ${line}`)
}
