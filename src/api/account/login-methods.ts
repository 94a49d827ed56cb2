/*
 * Settles which ways to sign in are offered, and explains why a text message with a code wasn't
 * sent. The server's list is narrowed to the methods known here, and the build's default steps in
 * when none remain. Failed messages are mapped from status and server text to codes that callers
 * can test for.
 */
import { BUILD_FLAVOUR } from '@/foundation/build-config'
import {
  asBoolean,
  asList,
  asPlainObject,
  asText,
  type JsonObject,
} from '@/foundation/values/json-values'
import type { HttpResult } from '../http/http-result'

/** A phone number without an account. */
export const PHONE_NOT_REGISTERED = 'PHONE_NOT_REGISTERED'
/** The server offers no sign-in by text message. */
export const SMS_LOGIN_UNSUPPORTED = 'SMS_LOGIN_UNSUPPORTED'
export const SMS_RATE_LIMITED = 'SMS_RATE_LIMITED'

/**
 * Compared character for character with the server's error, so it must not be translated or
 * reworded. It says that the purpose of the code isn't supported.
 */
const SMS_PURPOSE_UNKNOWN = '不支持的验证码用途'
const KNOWN_METHODS = ['phone', 'email'] as const

export interface LoginMethods {
  methods: (typeof KNOWN_METHODS)[number][]
  /**
   * Missing when the server doesn't say; the methods then decide.
   */
  sms?: boolean
}

export const DEFAULT_LOGIN_METHODS: LoginMethods =
  BUILD_FLAVOUR === 'intl' ? { methods: ['email'], sms: false } : { methods: ['phone'] }

export function normalizeLoginMethods(answer: unknown): LoginMethods {
  const options = asPlainObject(answer)
  const offered = asList(options?.methods)
  // Filters the known list, not the offered one, which fixes the order and removes unknown and
  // repeated entries: ['email', 'phone', 'wechat'] gives ['phone', 'email'].
  const methods = KNOWN_METHODS.filter((method) => offered.includes(method))
  if (methods.length === 0) return DEFAULT_LOGIN_METHODS
  const sms = asBoolean(options?.sms)
  return sms === undefined ? { methods } : { methods, sms }
}

export function isSmsLoginEnabled(login: LoginMethods): boolean {
  // `??`, not `||`: a false from the server must win over a listed phone.
  return login.sms ?? login.methods.includes('phone')
}

export function isMainlandMobileNumber(text: string): boolean {
  return /^1[3-9]\d{9}$/.test(text.trim())
}

export function isSmsUnsupportedResponse(status: number, serverError: unknown): boolean {
  return status === 404 || (status === 400 && serverError === SMS_PURPOSE_UNKNOWN)
}

export interface SmsSendFailure {
  error: string
  code?: string
}

/** The server's answer when the code was sent, else why it wasn't. */
export function normalizeSmsSendResult(result: HttpResult): JsonObject | SmsSendFailure {
  const answer = asPlainObject(result.data) ?? {}
  if (result.ok) return answer
  const error = result.error || asText(answer.error) || 'Failed to send SMS'
  // Comes before the server's own `code` is read, so a 404 is reported as unsupported whatever
  // code it carries; the 429 below takes precedence in the same way.
  if (isSmsUnsupportedResponse(result.status, answer.error)) {
    return { error, code: SMS_LOGIN_UNSUPPORTED }
  }
  if (result.status === 429) {
    return { error: result.error || 'Too many requests', code: SMS_RATE_LIMITED }
  }
  const code = asText(answer.code)
  return code === undefined ? { error } : { error, code }
}
