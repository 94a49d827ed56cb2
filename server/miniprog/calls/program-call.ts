import { isDeepStrictEqual } from 'node:util'
import type { JsonObject } from '@/foundation/values/json-values'
import type { MiniprogCallResult } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import type { Program } from '../program/program-store'
import type { DataFolder } from './data-folder'

/** Something that a page or a job of a program asks for. */
export interface ProgramCall {
  account: Account
  program: Program
  /** Of the page that calls; none for what the program does by itself. */
  version?: string
  /** The program's own files. */
  data: DataFolder
  params: JsonObject
  /** The user's time zone, such as `Asia/Shanghai`. */
  tz: string
  language: 'en' | 'zh'
}

export type CallMethod = (call: ProgramCall) => MiniprogCallResult | Promise<MiniprogCallResult>

export const invalid = (message: string) => new ApiError(400, message, 'INVALID_ARGUMENT')
export const denied = (message: string) => new ApiError(403, message, 'PERMISSION_DENIED')

export function textParam({ params }: Pick<ProgramCall, 'params'>, name: string): string {
  const value = params[name]
  if (typeof value === 'string' && value.trim()) return value
  throw invalid(`"${name}" is missing`)
}

/** What stands for itself as text. An object or a list doesn't: it may not even have a form as text. */
export const plainText = (value: unknown): string | undefined =>
  ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : undefined

/** Whoever names the value that they have read writes over no other one. */
export function requireAsRead({ params }: ProgramCall, name: string, now: () => unknown): void {
  if (!('before' in params) || isDeepStrictEqual(now(), params.before)) return
  throw new ApiError(409, `${name} has changed meanwhile`, 'CHANGED')
}
