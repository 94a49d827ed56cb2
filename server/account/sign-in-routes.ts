import type { Context } from 'hono'
import { ApiError } from '../core/api-error'
import { inUserLanguage } from '../core/pages/language'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { PasswordPauses } from './password-pauses'
import { signInAnswer } from './sign-in-answer'
import type { SmsCodes, SmsPurpose } from './sms-codes'

const MOBILE_NUMBER = /^1[3-9]\d{9}$/

function requiredPhone(c: Context, body: Record<string, unknown>): string {
  const phone = requiredText(body, 'phone').trim()
  if (MOBILE_NUMBER.test(phone)) return phone
  throw new ApiError(400, inUserLanguage(c, 'This is not a mobile number', '手机号码不正确'))
}

function wrongCode(c: Context): ApiError {
  const text = inUserLanguage(c, 'The code is wrong or has expired', '验证码错误或已过期')
  return new ApiError(400, text, 'SMS_CODE_INVALID')
}

/** Signing in with a password or a code. */
export function registerSignIn(core: ServerCore, codes: SmsCodes): void {
  const { accounts, open } = core
  const pauses = new PasswordPauses()

  const accountOfPhone = (c: Context, phone: string) => {
    const account = accounts.findByPhone(phone)
    if (account) return account
    const text = inUserLanguage(c, 'This number has no account yet', '该手机号尚未注册')
    throw new ApiError(400, text, 'PHONE_NOT_REGISTERED')
  }

  open.post('/api/client/login', async (c) => {
    const body = await readBody(c)
    const [name, password] = [requiredText(body, 'username').trim(), requiredText(body, 'password')]
    const waitMs = pauses.begin(name)
    if (waitMs > 0) {
      const seconds = Math.ceil(waitMs / 1000)
      const english = `Too many attempts. Try again in ${seconds === 1 ? 'a second' : `${seconds} seconds`}.`
      const text = inUserLanguage(c, english, `尝试次数过多，请在 ${seconds} 秒后重试`)
      throw new ApiError(429, text, 'LOGIN_RATE_LIMITED')
    }
    const account = await accounts.checkPassword(name, password)
    if (account) pauses.forget(name)
    else {
      const text = inUserLanguage(c, 'Wrong username or password', '用户名或密码错误')
      throw new ApiError(401, text, 'INVALID_CREDENTIALS')
    }
    if (account.needsActivation) {
      const text = inUserLanguage(
        c,
        'Open the activation link first. This server prints it on its console.',
        '请先打开激活链接。本服务器会把链接显示在控制台上。',
      )
      throw new ApiError(403, text, 'ACCOUNT_NOT_ACTIVATED')
    }
    return c.json(signInAnswer(core, c, account, body))
  })

  open.post('/api/client/login/sms', async (c) => {
    const body = await readBody(c)
    const phone = requiredPhone(c, body)
    const account = accountOfPhone(c, phone)
    if (!codes.isRight(phone, 'login', requiredText(body, 'code'))) throw wrongCode(c)
    codes.spend(phone, 'login')
    return c.json(signInAnswer(core, c, account, body))
  })

  open.post('/api/auth/sms/send', async (c) => {
    const body = await readBody(c)
    const phone = requiredPhone(c, body)
    const purpose: SmsPurpose = body.purpose === 'register' ? 'register' : 'login'
    if (purpose === 'login') accountOfPhone(c, phone)
    codes.send(phone, purpose)
    const message = inUserLanguage(
      c,
      "The code is on the server's console",
      '验证码已显示在服务器的控制台上',
    )
    return c.json({ message })
  })

  open.post('/api/auth/register/phone', async (c) => {
    const body = await readBody(c)
    const phone = requiredPhone(c, body)
    const username = requiredText(body, 'username').trim()
    const password = requiredText(body, 'password')
    if (!codes.isRight(phone, 'register', requiredText(body, 'code'))) throw wrongCode(c)
    // Whose username is taken tries another one with the same code.
    const { id } = await accounts.create({ username, phone, password })
    codes.spend(phone, 'register')
    return c.json({ id, username })
  })
}
