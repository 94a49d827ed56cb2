import type { Accounts } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { collectCompletion } from '../../model/collected-completion'
import { creditsFor } from '../../model/credits'
import { requireCapability } from '../program/agreements'
import { type CallMethod, textParam } from './program-call'

const LONGEST_QUESTION = 20_000
const CALLS_PER_HOUR = 60
const HOUR_MS = 60 * 60_000

/** One question to the model, one answer, at the user's expense. */
export function aiAsk({
  model,
  accounts,
}: Pick<ServerCore, 'model'> & { accounts: Accounts }): CallMethod {
  const lately = new Map<string, number[]>()

  function checkLimit(key: string): void {
    const times = (lately.get(key) ?? []).filter((time) => time > Date.now() - HOUR_MS)
    if (times.length >= CALLS_PER_HOUR) {
      throw new ApiError(429, 'This program has asked the model too often', 'RATE_LIMITED')
    }
    lately.set(key, [...times, Date.now()])
  }

  return async (call) => {
    const { account, program, language } = call
    requireCapability(call, 'ai')
    const question = textParam(call, 'prompt').slice(0, LONGEST_QUESTION)
    checkLimit(`${account.id} ${program.pkg}`)
    const chunks = await model.complete(
      {
        messages: [
          {
            role: 'system',
            content: 'Answer for a small program: only what is asked, no preamble.',
          },
          { role: 'user', content: question },
        ],
      },
      { language },
    )
    const { choices } = await collectCompletion(chunks)
    const answer = choices[0].message.content
    accounts.spendCredits(account, creditsFor(question, answer))
    return { value: answer }
  }
}
