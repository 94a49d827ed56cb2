import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import { ApiError } from '../core/api-error'
import { inUserLanguage } from '../core/pages/language'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { Account } from './accounts'

const PATH = '/api/auth/activate'

/** New accounts with an e-mail address open by a link. There is no mail here: it goes to the console. */
export function registerEmailRegistration({ accounts, open }: ServerCore): void {
  const links = new Map<string, Account>()

  const sendLink = (c: Context, account: Account) => {
    const token = randomUUID()
    links.set(token, account)
    const link = new URL(`${PATH}?token=${token}`, c.req.url)
    console.log(`Mail to ${account.email}: activate your Orbel account at ${link}`)
  }

  open.get('/api/auth/register-options', (c) => c.json({ methods: ['phone', 'email'], sms: true }))

  open.post('/api/auth/register', async (c) => {
    const body = await readBody(c)
    const email = requiredText(body, 'email').trim()
    const username = requiredText(body, 'username').trim()
    const password = requiredText(body, 'password')
    if (!/^[^\s@]+@[^\s@]+$/.test(email)) throw new ApiError(400, 'This is not an e-mail address')
    const account = await accounts.create({ username, email, password, needsActivation: true })
    sendLink(c, account)
    return c.json({ email, emailSent: true })
  })

  open.post('/api/auth/resend-activation', async (c) => {
    const account = accounts.find(requiredText(await readBody(c), 'email').trim())
    // Strangers must not learn who has an account.
    if (account?.needsActivation) sendLink(c, account)
    return c.json({})
  })

  open.get(PATH, (c) => {
    const token = c.req.query('token') ?? ''
    const account = links.get(token)
    if (!account) return c.text('This link is not valid any more. Ask for another one.', 410)
    links.delete(token)
    accounts.activate(account)
    return c.text(
      inUserLanguage(c, 'Your account is active. Sign in now.', '账户已激活，现在可以登录了。'),
    )
  })
}
