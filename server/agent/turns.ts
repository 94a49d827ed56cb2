import { stripThinking } from '@/engine/reply/thinking-text'
import type { Account } from '../account/accounts'
import type { Chat, StoredMessage } from '../chats/chat-record'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import { type CompletionOptions, ModelError } from '../model/completion'
import { creditsFor } from '../model/credits'
import { modelName } from '../model/model-list'
import { runAgent } from './agent-loop'
import { toolsFor } from './agent-tool'
import type { AgentVoice } from './agent-voice'
import { modelHistory } from './model-history'
import { QuestionDeferred } from './questions'
import { ReplyWriter } from './reply-writer'
import { systemPrompt } from './system-prompt'
import { Turn } from './turn'

const MAX_RUNNING = 3

/** Devices that lost the end of a turn may still ask for it this long. */
const KEEP_ENDED_MS = 10 * 60_000

/** Time for the device that interrupted a reply to notice, before the next one begins. */
const AFTER_INTERRUPTION_MS = 1500

interface TurnOptions {
  /** The message to answer. */
  question: StoredMessage
  reasoningEffort?: string
  /** The language of the app. */
  language?: CompletionOptions['language']
}

/** The running replies of all cloud chats: at most one for each chat. */
export class Turns {
  private readonly turns = new Map<string, Turn>()

  constructor(private readonly core: Omit<ServerCore, 'turns'>) {}

  /** The running turn of a chat. */
  of(chat: Chat): Turn | undefined {
    return [...this.turns.values()].find((turn) => turn.chat === chat && !turn.hasEnded)
  }

  /** A turn of this account, also for a while after its end. */
  get(account: Account, turnId: string): Turn {
    const turn = this.turns.get(turnId)
    if (turn?.chat.accountId === account.id) return turn
    throw new ApiError(404, 'That turn is over', 'TURN_NOT_FOUND')
  }

  /** Whether the account may start one more. */
  checkLimit(account: Account): void {
    const running = [...this.turns.values()].filter(
      (turn) => turn.chat.accountId === account.id && !turn.hasEnded,
    )
    if (running.length < MAX_RUNNING) return
    throw new ApiError(429, 'Too many replies are running', 'TURN_CONCURRENT_LIMIT')
  }

  /** Begins a reply to the message; it goes on by itself. */
  start(account: Account, chat: Chat, options: TurnOptions): Turn {
    const { question } = options
    const { chats } = this.core
    chat.unanswered = chat.unanswered.filter((id) => id !== question.id)
    const reply = chats.add(chat, {
      role: 'assistant',
      content: '',
      ...(chat.freeChat && { replyToMessageIds: [question.id] }),
    })
    const turn = new Turn(chat, reply)
    this.turns.set(turn.id, turn)
    chats.announce({ chat, reason: 'turn-started' })
    turn.finished = this.run(account, turn, options)
    return turn
  }

  /** Ends the running reply of a chat, if there is one, and waits until it is written. */
  async end(chat: Chat, outcome: 'stopped' | 'interrupted'): Promise<void> {
    const turn = this.of(chat)
    turn?.stop(outcome)
    await turn?.finished
  }

  private async run(account: Account, turn: Turn, options: TurnOptions): Promise<void> {
    const { accounts, chats, settings } = this.core
    const voice = new ReplyWriter(turn, chats)
    const finish = (outcome: 'complete' | 'stopped' | 'interrupted') => {
      const credits = creditsFor(options.question.content, turn.reply.content)
      accounts.spendCredits(account, credits)
      voice.finish(outcome, modelName(settings), credits)
    }
    turn.emit({ type: 'session-preparing' })
    try {
      await this.reply(account, turn, voice, options)
      finish('complete')
    } catch (error) {
      if (turn.signal.aborted) finish(turn.signal.reason)
      else if (error instanceof QuestionDeferred) finish('complete')
      else if (error instanceof ModelError) voice.fail(error.message, error.code)
      else {
        console.error('A reply failed:', error)
        voice.fail("The reply failed. The server's console says more.")
      }
    }
    this.afterEnd(account, turn)
  }

  private reply(
    account: Account,
    turn: Turn,
    voice: AgentVoice,
    { reasoningEffort, language }: TurnOptions,
  ): Promise<void> {
    const { media, model, instructions } = this.core
    const { chat, signal } = turn
    const request = {
      messages: [
        { role: 'system' as const, content: systemPrompt(chat, instructions) },
        ...modelHistory(chat, turn.reply, media),
      ],
      ...(reasoningEffort && { reasoning_effort: reasoningEffort }),
    }
    const context = { account, chat, turn, voice, signal }
    const tools = toolsFor(chat, this.core)
    return runAgent({ model, request, tools, context, language })
  }

  private afterEnd(account: Account, turn: Turn): void {
    const { chat, reply } = turn
    const text = stripThinking(reply.content).slice(0, 200)
    const preview = text ? { text, messageId: reply.id } : undefined
    this.core.chats.announce({ chat, reason: 'turn-done', preview })
    setTimeout(() => this.turns.delete(turn.id), KEEP_ENDED_MS).unref()
    const pause = reply.turnOutcome === 'interrupted' ? AFTER_INTERRUPTION_MS : 0
    setTimeout(() => this.answerNext(account, chat), pause).unref()
  }

  /** Messages written meanwhile get their replies one by one, the oldest first. */
  answerNext(account: Account, chat: Chat): void {
    const next = chat.messages.find(({ id }) => chat.unanswered.includes(id))
    if (next && !this.of(chat)) this.start(account, chat, { question: next })
  }
}
