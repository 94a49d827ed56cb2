import type { Context } from 'hono'
import type { JsonObject } from '@/foundation/values/json-values'
import { MAX_IMAGES } from '../chats/message-images'
import type { ServerCore } from '../core/server-core'
import { modelList } from '../model/model-list'
import type { Account } from './accounts'
import { readDevice } from './device'

export const creditsOf = ({ credits: { monthly, permanent } }: Account) => ({
  total: Math.round((monthly + permanent) * 100) / 100,
  monthly,
  permanent,
})

/** What the app shows of the account; other areas add their members. */
export function accountAnswer({ accounts }: ServerCore, c: Context, account: Account) {
  return {
    credit: creditsOf(account),
    feedback: { enabled: false },
    globalSettings: { chatMaxImages: MAX_IMAGES },
    timezone: { timezone: account.timezone ?? null, shareTimezoneWithModel: true },
    ...accounts.factsOf(account, c),
  }
}

/** Signs the device in. The addresses are those under which it reached the server. */
export function signInAnswer(core: ServerCore, c: Context, account: Account, body: JsonObject) {
  const { modelKey, ...token } = core.accounts.signIn(account, readDevice(body))
  const { credit, ...about } = accountAnswer(core, c, account)
  const { origin } = new URL(c.req.url)
  return {
    user: { id: account.id, username: account.username, isAdmin: false, credits: credit },
    ...token,
    mode: account.mode,
    liteLlmKey: modelKey,
    litellmUrl: `${origin}/api/llm/v1`,
    webUrl: origin,
    availableModels: modelList(core.settings),
    searchProviders: [],
    skills: [],
    ...about,
  }
}
