import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import type { MiniprogHostResponse } from '@/api/miniprog/requests'
import { errorText } from '@/foundation/async/error-text'
import type { JsonObject } from '@/foundation/values/json-values'
import { readUpgradeReport } from './record-readers'
import type { MiniprogUpgradeReport } from './records'

interface FailureFacts {
  code?: string
  detail?: JsonObject
  /** 0 when no answer came; absent where the app itself refused. */
  status?: number
}

export class MiniprogClientError extends Error {
  override readonly name = 'MiniprogClientError'
  readonly code: string
  readonly detail?: JsonObject
  readonly status?: number

  constructor(message: string, { code, detail, status }: FailureFacts = {}) {
    super(message)
    this.code = code || 'HTTP_ERROR'
    this.detail = detail
    this.status = status
  }
}

export const unsupported = (message: string) =>
  new MiniprogClientError(message, { code: 'UNSUPPORTED' })

export function unwrapHostResponse<Data>(response: MiniprogHostResponse<Data>): Data {
  if (response.ok) return response.data
  throw new MiniprogClientError(response.error, response)
}

export const isMiniprogLoginRequired = (error: unknown): boolean =>
  error instanceof MiniprogClientError && (error.code === 'AUTH_MISSING' || error.status === 401)

/** The server has never heard of such a request: it would name a missing program by a code. */
export const isServerOutdated = (error: unknown): boolean =>
  error instanceof MiniprogClientError && error.status === 404 && error.code === 'HTTP_ERROR'

/** The program has other files by now than those that were asked about. */
export const PROGRAM_HAS_CHANGED = 'VERSION_CHANGED'

export const hasProgramChanged = (error: unknown): boolean =>
  error instanceof MiniprogClientError && error.code === PROGRAM_HAS_CHANGED

/** The report that comes with a refusal to replace an installed program. */
export function upgradeReportOf(error: unknown): MiniprogUpgradeReport | null {
  if (!(error instanceof MiniprogClientError) || !error.code.startsWith('UPGRADE_')) return null
  return readUpgradeReport(error.detail?.upgrade) ?? null
}

/** An installed program stands in the way; the user decides what becomes of it. */
export interface UpgradeRequest {
  report: MiniprogUpgradeReport
  /** A free name for a copy. */
  suggestion?: string
}

/** What came of bringing in a program whose name is taken; null for any other failure. */
export function takenNameOf(
  error: unknown,
): { pkg: string; suggestion?: string; upgrade: UpgradeRequest | null } | null {
  if (!(error instanceof MiniprogClientError) || error.code !== 'OPK_PKG_EXISTS') return null
  const { detail = {} } = error
  const packageName = (name: unknown) => (isValidMiniprogPackageName(name) ? name : undefined)
  const suggestion = packageName(detail.suggestion)
  const report = readUpgradeReport(detail.upgrade)
  return {
    pkg: packageName(detail.pkg) ?? '',
    suggestion,
    upgrade: report ? { report, suggestion } : null,
  }
}

/** How a page hears of a failure. */
export interface BridgeError {
  message: string
  code: string
}

export function toBridgeError(error: unknown): BridgeError {
  const code = error instanceof Error && 'code' in error ? error.code : undefined
  return { message: errorText(error), code: typeof code === 'string' && code ? code : 'ERROR' }
}
