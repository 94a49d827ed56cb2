import type { JsonObject } from '@/foundation/values/json-values'

export interface MiniprogHostFailure {
  ok: false
  /** 0 when no answer came. */
  status: number
  error: string
  code?: string
  detail?: JsonObject
}

/** What every call to the mini-program service comes back with; none of them throws. */
export type MiniprogHostResponse<Data = unknown> = { ok: true; data: Data } | MiniprogHostFailure

export const MINIPROG_NOT_SIGNED_IN: MiniprogHostFailure = {
  ok: false,
  status: 401,
  code: 'AUTH_MISSING',
  error: 'Not signed in',
}

export const invalidArgument = (error: string): MiniprogHostFailure => ({
  ok: false,
  status: 400,
  code: 'INVALID_ARGUMENT',
  error,
})

export const miniprogNetworkFailure = (error: unknown): MiniprogHostFailure => ({
  ok: false,
  status: 0,
  code: 'NETWORK_ERROR',
  error: (error instanceof Error && error.message) || String(error),
})

export const MINIPROG_API_BASE = '/api/client/miniapp'

/**
 * Also in the written forms that a URL takes for dots, and characters that it drops. Within a query, dots
 * lead nowhere: a folder's name may end in them.
 */
const LEADS_ELSEWHERE = /^[^?]*(?:\.|%2e){2}|[\\#\t\r\n]/i

const OPEN_TO_MINIPROGS =
  /^\/api\/(?:client\/mini(?:app|prog)\/|chat\/sessions\/[^/?]+\/interactions\/[^/?]+$)/

/** Mini programs reach their own service, and the answers to questions that their tasks ask. */
export function isAllowedMiniprogPath(path: string): boolean {
  return OPEN_TO_MINIPROGS.test(path) && !LEADS_ELSEWHERE.test(path)
}

export interface MiniprogImportOptions {
  /** Sends the file picked last once more. */
  retry?: boolean
  /** Another package name for the imported app. */
  as?: string
  /** The installed app that the import replaces. */
  upgrade?: string
  /** The user has seen what the upgrade may break. */
  acceptRisk?: boolean
}

export function miniprogImportQuery({ as, upgrade, acceptRisk }: MiniprogImportOptions): string {
  const query = new URLSearchParams()
  if (as?.trim()) query.set('as', as.trim())
  if (upgrade?.trim()) {
    query.set('upgrade', upgrade.trim())
    if (acceptRisk) query.set('acceptRisk', '1')
  }
  const text = query.toString()
  return text && `?${text}`
}
