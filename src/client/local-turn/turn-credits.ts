import type { LocalParts } from './local-parts'
import type { LocalTurn } from './turn-records'

const LETTERS_PER_TOKEN = 3.5
const LETTERS_AROUND_MESSAGES = 150
const FEWEST_TOKENS = 30
const LEAST_CREDITS = 0.5

const toTenths = (credits: number) => Math.round(credits * 10) / 10

/** About what an answer costs. */
function estimateCredits(question: string, reply: string, multiplier: number): number {
  const letters = question.length + reply.length + LETTERS_AROUND_MESSAGES
  const tokens = Math.max(FEWEST_TOKENS, Math.round(letters / LETTERS_PER_TOKEN))
  return Math.max(LEAST_CREDITS, toTenths((tokens / 1000) * multiplier))
}

type CreditParts = Pick<LocalParts, 'account' | 'refreshUserData'>

/** Counts what an answer cost, with the reply and with the account. */
export function chargeAnswer(
  parts: CreditParts,
  { reply, requestText, modelId, wireModelId }: LocalTurn,
): void {
  const model = parts.account.models.find(({ name }) => [modelId, wireModelId].includes(name))
  const { content, consumedCredits = 0 } = reply.now
  const spent = estimateCredits(requestText, content, model?.multiplier ?? 1)
  reply.change({ consumedCredits: toTenths(consumedCredits + spent), modelId: wireModelId })
  try {
    showSpentCredits(parts, spent)
  } catch (error) {
    console.error('[Auth] The credits left could not be shown:', error)
  }
}

/** The server soon tells what is really left. */
function showSpentCredits({ account, refreshUserData }: CreditParts, spent: number): void {
  const { user } = account.state
  if (!user) return
  const before = user.credits.total
  const total = Math.max(0, toTenths(before - spent))
  console.info(`[Auth] Deducted ~${spent} credits locally (${before} -> ${total})`)
  void refreshUserData()
  account.change({ user: { ...user, credit: total, credits: { ...user.credits, total } } })
}
