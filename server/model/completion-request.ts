import { isRecord, type JsonObject } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import type { CompletionRequest } from './completion'

type Check = (value: unknown) => boolean

const isText: Check = (value) => typeof value === 'string'
const isListOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check)
const isAbsentOr =
  (...checks: Check[]): Check =>
  (value) =>
    value === undefined || value === null || checks.some((check) => check(value))
const hasMembers =
  (members: Record<string, Check>): Check =>
  (value) =>
    isRecord(value) && Object.entries(members).every(([name, check]) => check(value[name]))

const isTool = hasMembers({ function: hasMembers({ name: isText }) })
const isCall = hasMembers({ id: isText, function: hasMembers({ name: isText, arguments: isText }) })
const isPart = hasMembers({ type: isText, text: isAbsentOr(isText) })
const isMessage = hasMembers({
  role: isText,
  content: isAbsentOr(isText, isListOf(isPart)),
  tool_calls: isAbsentOr(isListOf(isCall)),
  tool_call_id: isAbsentOr(isText),
  name: isAbsentOr(isText),
})

/** Checks what this server reads itself; the rest is for the model's endpoint to judge. */
export function readCompletionRequest({ tools, ...body }: JsonObject): CompletionRequest {
  const { messages } = body
  if (!Array.isArray(messages) || messages.length === 0) {
    throw new ApiError(400, '"messages" is missing')
  }
  if (!messages.every(isMessage)) throw new ApiError(400, '"messages" holds what is no message')
  if (!isAbsentOr(isListOf(isTool))(tools)) throw new ApiError(400, '"tools" holds what is no tool')
  return { ...body, ...(tools ? { tools } : {}) } as CompletionRequest
}
