import { requestAccount } from '@/api/account/account-request'
import {
  DEFAULT_LOGIN_METHODS,
  type LoginMethods,
  normalizeLoginMethods,
  normalizeSmsSendResult,
  type SmsSendFailure,
} from '@/api/account/login-methods'
import { withTimezoneHeader } from '@/api/http/client-headers'
import type { HttpResult } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import type { Account } from './account'

interface RegistrationFailure {
  error: string
  code?: string
}

type Answer<Failure = RegistrationFailure> = Promise<JsonObject | Failure>

export interface RegistrationMembers {
  getRegisterOptions(serverUrl?: string): Promise<LoginMethods>
  sendLoginSms(phone: string, serverUrl?: string): Answer<SmsSendFailure>
  sendRegisterSms(phone: string, serverUrl?: string): Answer
  registerWithPhone(
    account: { phone: string; code: string; username: string; password: string },
    serverUrl?: string,
  ): Answer
  registerWithEmail(
    account: { username: string; email: string; password: string },
    serverUrl?: string,
  ): Answer
  resendActivation(email: string, serverUrl?: string): Answer
}

function answerOrFailure(
  answer: HttpResult & { data: JsonObject },
  fallback: string,
): JsonObject | RegistrationFailure {
  if (answer.ok) return answer.data
  const code = asText(answer.data.code)
  const error = answer.error || asText(answer.data.error) || fallback
  return code ? { error, code } : { error }
}

export function registrationMembers(account: Account): RegistrationMembers {
  /** There is no account yet: no token goes along. */
  async function post(path: string, body: unknown, serverUrl?: string) {
    const url = joinServerUrl(account.signInServerUrl(serverUrl), path)
    const result = await requestAccount({
      method: 'POST',
      url,
      headers: withTimezoneHeader({}),
      body,
    })
    return { ...result, data: asPlainObject(result.data) ?? {} }
  }

  const sendSms = (phone: string, purpose: 'login' | 'register', serverUrl?: string) =>
    post('/api/auth/sms/send', { phone: phone.trim(), purpose }, serverUrl)

  return {
    async getRegisterOptions(serverUrl) {
      const url = joinServerUrl(account.signInServerUrl(serverUrl), '/api/auth/register-options')
      const { ok, data } = await requestAccount({ url, headers: withTimezoneHeader({}) })
      return ok ? normalizeLoginMethods(data) : DEFAULT_LOGIN_METHODS
    },

    async sendLoginSms(phone, serverUrl) {
      return normalizeSmsSendResult(await sendSms(phone, 'login', serverUrl))
    },

    async sendRegisterSms(phone, serverUrl) {
      return answerOrFailure(await sendSms(phone, 'register', serverUrl), 'Failed to send SMS')
    },

    async registerWithPhone({ phone, code, username, password }, serverUrl) {
      const body = { phone: phone.trim(), code: code.trim(), username: username.trim(), password }
      const answer = await post('/api/auth/register/phone', body, serverUrl)
      return answerOrFailure(answer, 'Registration failed')
    },

    async registerWithEmail({ username, email, password }, serverUrl) {
      const body = { username: username.trim(), email: email.trim(), password }
      const answer = await post('/api/auth/register', body, serverUrl)
      return answerOrFailure(answer, 'Registration failed')
    },

    async resendActivation(email, serverUrl) {
      const body = { email: email.trim() }
      const answer = await post('/api/auth/resend-activation', body, serverUrl)
      return answerOrFailure(answer, 'Failed to resend activation email')
    },
  }
}
