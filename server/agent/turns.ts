import type { TurnEventFields } from '@/api/turn-events/turn-events'
import { isBlankAssistantReply, NO_ANSWER } from '@/engine/free-chat/reply-debt'
import { replyBodyText } from '@/engine/reply/thinking-text'
import { zoneOf } from '../account/account-time'
import type { Account, Accounts } from '../account/accounts'
import type { Chat, StoredMessage } from '../chats/record'
import type { ChatStore } from '../chats/store'
import { ApiError } from '../core/api-error'
import type { MediaStore } from '../core/state/media-store'
import type { CompletionOptions, LanguageModel } from '../model/completion'
import { creditsFor } from '../model/credits'
import { modelName } from '../model/model-list'
import type { Settings } from '../settings'
import { type AgentKit, toolsFor } from './agent-tool'
import { modelHistory } from './model-history'
import { REPLY_FAILED, runAgent } from './run-agent'
import { systemPrompt } from './system-prompt'
import { Turn } from './turn'

const MAX_RUNNING = 3

/** Devices that lost the end of a turn may still ask for it this long. */
const KEEP_ENDED_MS = 10 * 60_000

interface TurnOptions {
  /** The message to answer. */
  question: StoredMessage
  reasoningEffort?: string
  /** The language of the app. */
  language?: CompletionOptions['language']
}

interface TurnsCore extends AgentKit {
  settings: Settings
  accounts: Accounts
  chats: ChatStore
  media: MediaStore
  model: LanguageModel
}

type DoneEvent = Extract<TurnEventFields, { type: 'done' }>

/** The running replies of all cloud chats: at most one for each chat. */
export class Turns {
  private readonly turns = new Map<string, Turn>()

  constructor(private readonly core: TurnsCore) {
    core.chats.onRemoved((chat) => this.of(chat)?.stop('stopped'))
  }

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

  /** Whether the account may start one more. Those that wait for the user may do so for days. */
  checkLimit(account: Account): void {
    const running = [...this.turns.values()].filter(
      (turn) => turn.chat.accountId === account.id && !turn.hasEnded && !turn.question,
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
    const turn = new Turn(chat, question, reply, chats)
    this.turns.set(turn.id, turn)
    chats.announce({ chat, reason: 'turn-started' })
    turn.finished = this.run(account, turn, options)
    return turn
  }

  /** Ends the running reply of a chat, if there is one, and waits until it is written. */
  async end(chat: Chat, outcome: 'stopped' | 'interrupted'): Promise<void> {
    await this.of(chat)?.end(outcome)
  }

  /** Ends a reply that has said nothing yet for a newer message. What it was to answer waits again. */
  async makeWay(turn: Turn): Promise<void> {
    turn.chat.unanswered.push(turn.userMessage.id)
    await turn.end('interrupted')
  }

  private async run(account: Account, turn: Turn, options: TurnOptions): Promise<void> {
    try {
      await this.reply(account, turn, options)
    } catch (error) {
      console.error('A reply failed:', error)
      turn.emit({ type: 'error', error: REPLY_FAILED })
    }
    this.afterEnd(account, turn)
  }

  private async reply(
    account: Account,
    turn: Turn,
    { question, reasoningEffort, language }: TurnOptions,
  ): Promise<void> {
    const { accounts, media, model, settings } = this.core
    const { chat, reply, signal } = turn
    const timezone = zoneOf(account)
    const end = ({ turnOutcome, content, finishTime }: DoneEvent): TurnEventFields => {
      const consumedCredits = creditsFor(question.content, turn.reply.content)
      accounts.spendCredits(account, consumedCredits)
      // Only the first message of a reply must say something.
      const isMute = !turn.reply.chunkIndex && isBlankAssistantReply(turn.reply)
      if (isMute && !signal.aborted) return { type: 'error', error: NO_ANSWER }
      return {
        type: 'done',
        turnOutcome: signal.aborted ? signal.reason : turnOutcome,
        content,
        finishTime,
        consumedCredits,
        modelId: modelName(settings),
      }
    }
    const tell = (event: TurnEventFields) => turn.emit(event.type === 'done' ? end(event) : event)
    await runAgent({
      model,
      messages: [
        { role: 'system', content: systemPrompt(chat, this.core, chat.tasks) },
        // Others may have written more before this reply began, as in a messenger.
        ...modelHistory(chat, { id: reply.id, replyToMessageIds: [question.id] }, media, timezone),
      ],
      tools: toolsFor(chat, this.core),
      context: { account, chat, turn, tell, signal },
      ids: {
        turnId: turn.id,
        streamId: turn.streamId,
        sessionId: chat.id,
        messageId: reply.id,
      },
      reasoningEffort,
      language,
      narrationPolicy: chat.narrationPolicy,
      // In a quick chat, each thought is a message.
      deliveryMode: chat.responseMode === 'high-responsiveness' ? 'flush-chunks' : 'stream-live',
    })
  }

  private afterEnd(account: Account, turn: Turn): void {
    const { chat, reply } = turn
    const text = replyBodyText(reply.content).slice(0, 200)
    const preview = text ? { text, messageId: reply.id } : undefined
    this.core.chats.announce({ chat, reason: 'turn-done', preview })
    setTimeout(() => this.turns.delete(turn.id), KEEP_ENDED_MS).unref()
    setTimeout(() => this.answerNext(account, chat)).unref()
  }

  /** Messages written meanwhile get their replies one by one, the oldest first. */
  answerNext(account: Account, chat: Chat): void {
    const next = chat.messages.find(({ id }) => chat.unanswered.includes(id))
    if (next && !this.of(chat)) this.start(account, chat, { question: next })
  }
}
