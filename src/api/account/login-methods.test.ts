/*
 * Checks which sign-in methods follow from a server's answer and the build flavour, when text
 * messages may be used, which numbers pass as mobile, and how a refused message is explained.
 * Tests that depend on the flavour load their own copy of the module; the others use the static
 * import.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeHttpResult } from '../http/http-result'
import { isMainlandMobileNumber, isSmsLoginEnabled, normalizeSmsSendResult } from './login-methods'

afterEach(() => vi.unstubAllEnvs())

/**
 * The flavour has to be set before the import, because `DEFAULT_LOGIN_METHODS` is worked out once,
 * as the module loads.
 */
async function loginMethodsOf(flavour: string) {
  vi.stubEnv('ORBEL_BUILD_FLAVOUR', flavour)
  vi.resetModules()
  return import('./login-methods')
}

test('offers what the server lists, in a fixed order, else what suits the build', async () => {
  const intl = await loginMethodsOf('intl')
  // 'wechat' is not among the known methods and is dropped; the others come out with the phone
  // first, whatever the server's order.
  const listed = { methods: ['email', 'phone', 'wechat'], sms: true }
  expect(intl.normalizeLoginMethods(listed)).toEqual({ methods: ['phone', 'email'], sms: true })
  // When no method is left, the default replaces the whole answer: the `sms: true` beside the
  // empty list is ignored.
  for (const answer of [null, {}, { methods: 'phone' }, { methods: [], sms: true }]) {
    expect(intl.normalizeLoginMethods(answer)).toEqual({ methods: ['email'], sms: false })
  }
  const cn = await loginMethodsOf('cn')
  expect(cn.normalizeLoginMethods({ methods: ['wechat'] })).toEqual({ methods: ['phone'] })
})

test('text messages need a phone number unless the server says otherwise', () => {
  expect(isSmsLoginEnabled({ methods: ['phone'] })).toBe(true)
  expect(isSmsLoginEnabled({ methods: ['email'] })).toBe(false)
  expect(isSmsLoginEnabled({ methods: ['phone'], sms: false })).toBe(false)
})

// Spaces around the number are forgiven, a country code is not.
test.each([
  [' 13912345678 ', true],
  ['12912345678', false],
  ['1391234567', false],
  ['+8613912345678', false],
])('%j as a mobile number: %s', (text, expected) => {
  expect(isMainlandMobileNumber(text)).toBe(expected)
})

// A 400 counts as unsupported with exactly this Chinese text; with another error it keeps the
// server's own code. The 500 has neither, so its result carries no code.
test.each([
  [404, {}, { error: 'HTTP 404', code: 'SMS_LOGIN_UNSUPPORTED' }],
  [
    400,
    { error: '不支持的验证码用途' },
    { error: '不支持的验证码用途', code: 'SMS_LOGIN_UNSUPPORTED' },
  ],
  [429, {}, { error: 'HTTP 429', code: 'SMS_RATE_LIMITED' }],
  [
    400,
    { error: 'No account', code: 'PHONE_NOT_REGISTERED' },
    { error: 'No account', code: 'PHONE_NOT_REGISTERED' },
  ],
  [500, {}, { error: 'HTTP 500' }],
])('a refused text message: %i %j', (status, data, expected) => {
  const error = 'error' in data ? data.error : `HTTP ${status}`
  expect(normalizeSmsSendResult(makeHttpResult(status, false, data, error))).toEqual(expected)
})
