import { classifyModelError, isFirstUserTurn } from '@/api/model-errors/kinds'
import { turnFailureMessage } from '@/api/model-errors/messages'
import { outcomeOfCutOff } from '@/engine/reply/reply-continuation'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import { timeInChat } from '../chats/own-messages'
import { ModelCallError } from '../model-call/model-call-error'
import type { LocalParts } from './local-parts'
import type { LocalTurn } from './local-reply'

/** The last words of a local turn. A turn that was cut off from outside has had them already. */
export function turnEndings({ chats, turns }: Pick<LocalParts, 'chats' | 'turns'>) {
  /** When the reply ended, and that nothing of it runs on. */
  function settle({ token, reply }: LocalTurn) {
    const chat = chats.get(token.sessionId)
    const finishTime = chat ? timeInChat(chat) : new Date().toISOString()
    // Lists read a chat's last words again only when the chat has changed.
    if (chat) chat.updatedAt = finishTime
    const tools = reply.now.toolExecutions
    return { finishTime, ...(tools && { toolExecutions: endRunningTools(tools) }) }
  }

  const idsOf = ({ token, reply }: LocalTurn) => ({
    messageId: reply.id,
    streamId: token.streamId,
  })

  /** The reply exists nowhere else, and the user may close the app as soon as it is read. */
  function keep(): void {
    chats.save()
    void chats.whenSaved()
  }

  return {
    complete(turn: LocalTurn): void {
      if (turns.isOver(turn.token)) return
      const settled = settle(turn)
      const { consumedCredits, modelId = turn.wireModelId } = turn.reply.now
      const { finishTime } = settled
      turn.reply.tell(
        { type: 'done', ...idsOf(turn), consumedCredits, modelId, finishTime },
        settled,
      )
      keep()
    },

    stopped(turn: LocalTurn): void {
      if (turns.isOver(turn.token)) return
      const turnOutcome = outcomeOfCutOff(turn.reply.now, turn.token.askedOutcome ?? 'stopped')
      turn.reply.tell({ type: 'stopped', ...idsOf(turn), turnOutcome }, settle(turn))
      keep()
    },

    failed(turn: LocalTurn, failure: unknown): void {
      if (turns.isOver(turn.token)) return
      const text = failure instanceof Error ? failure.message : 'Unknown error'
      const context = failure instanceof ModelCallError ? failure.context : {}
      const messages = chats.get(turn.token.sessionId)?.messages ?? []
      const error = turnFailureMessage(text, {
        ...context,
        isFirstUserTurn: isFirstUserTurn(messages),
      })
      const streamErrorCode = classifyModelError(error, context.httpStatus, context)
      turn.reply.tell({ type: 'error', ...idsOf(turn), error, streamErrorCode }, settle(turn))
      keep()
    },
  }
}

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
