import { takeTurns } from '@/foundation/async/take-turns'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { endReply } from '../chats/own-messages'

/** Some lines never answer. Photos may take this long on a slow one. */
const LONGEST_WAIT_MS = 60_000

export type AbortOutcome = 'stopped' | 'interrupted'

/** One running local turn. What it ends with an old token does nothing. */
export interface LocalTurnToken {
  sessionId: string
  streamId: string
  abort: AbortController
  /** What a stop asked for; absent while nobody stopped the turn. */
  askedOutcome?: AbortOutcome
}

/** Which chats reply, on this device or on the server, and what happens in their turns. */
export class RunningTurns {
  private readonly localTurns = new Map<string, LocalTurnToken>()
  /**
   * Chats whose turn runs on the server for all that is known since the app began. A stored record
   * alone proves nothing.
   */
  private readonly cloudTurns = new Set<string>()
  /** Messages on their way to the server, by their chats. */
  readonly submissions = new Map<string, AbortController>()
  /** Told of each chat in which the user presses stop, for who prepares a turn that doesn't run yet. */
  readonly stopRequests = new Listeners<string>()
  private readonly sendingOrders = new Map<string, ReturnType<typeof takeTurns>>()
  private readonly listeners = new Listeners<ChatStreamEvent>()

  constructor(private readonly chats: ChatBook) {
    chats.onChange(({ chat, kind }) => kind === 'removed' && this.cloudTurns.delete(chat.id))
  }

  isRunning(chatId: string): boolean {
    return this.localTurns.has(chatId) || this.cloudTurns.has(chatId)
  }

  /** Sends a chat's messages one after the other: on a slow line, a later one could arrive first. */
  sendInOrder<Answer>(chatId: string, send: () => Promise<Answer>): Promise<Answer> {
    const inOrder = this.sendingOrders.get(chatId) ?? takeTurns(1)
    this.sendingOrders.set(chatId, inOrder)
    return new Promise((resolve, reject) => {
      const sendNext = () =>
        new Promise<void>((done) => {
          const timer = setTimeout(done, LONGEST_WAIT_MS)
          const sent = send().finally(() => {
            clearTimeout(timer)
            done()
          })
          sent.then(resolve, reject)
        })
      void inOrder(sendNext)
    })
  }

  /** Names the reply that runs in a chat; none while its message is still on the way. */
  streamOf(chatId: string): string | undefined {
    const cloudTurn = this.chats.get(chatId)?.activeCloudTurn
    if (cloudTurn && !cloudTurn.isStopped) return cloudTurn.streamId || cloudTurn.turnId
    return this.localTurns.get(chatId)?.streamId
  }

  runningChats(): string[] {
    return [...this.localTurns.keys(), ...this.cloudTurns]
  }

  readonly onEvent = this.listeners.add

  /** A faulty listener ends the delivery of the event, never the turn that tells it. */
  tell(event: ChatStreamEvent): void {
    try {
      this.listeners.notify(event)
    } catch (error) {
      console.error('[Chat] A listener of the chat stream failed:', error)
    }
  }

  /** Tells the screens of a turn whose last event never arrived. */
  tellSettled(
    chat: ChatSession,
    type: 'done' | 'stopped',
    ids: { messageId?: string; streamId?: string } = {},
  ): void {
    const reply = chat.messages.findLast(({ role }) => role === 'assistant')
    const messageId = ids.messageId || reply?.id
    if (!messageId) return
    this.tell({
      type,
      sessionId: chat.id,
      messageId,
      streamId: ids.streamId || messageId,
      consumedCredits: reply?.consumedCredits,
      modelId: reply?.modelId,
      finishTime: reply?.finishTime,
    })
  }

  /** Null when a turn already runs in the chat. */
  beginLocal(chatId: string, streamId: string): LocalTurnToken | null {
    if (this.isRunning(chatId)) return null
    const token: LocalTurnToken = { sessionId: chatId, streamId, abort: new AbortController() }
    this.localTurns.set(chatId, token)
    return token
  }

  /** False when the turn had ended before. */
  endLocal(token: LocalTurnToken): boolean {
    return !this.isOver(token) && this.localTurns.delete(token.sessionId)
  }

  localTurnOf(chatId: string): LocalTurnToken | undefined {
    return this.localTurns.get(chatId)
  }

  hasLocalTurns(): boolean {
    return this.localTurns.size > 0
  }

  /** Whether the turn has ended, so that its work may write, ask and tell nothing more. */
  isOver(token: LocalTurnToken): boolean {
    return this.localTurns.get(token.sessionId) !== token
  }

  /**
   * Ends a chat's local turn and its unfinished reply at once, and tells so; the turn's own loop
   * then writes and tells nothing more. False when the chat has no unfinished reply.
   */
  cutOffLocal(chatId: string, outcome: AbortOutcome, toolError?: string): boolean {
    const token = this.localTurns.get(chatId)
    if (token) {
      this.endLocal(token)
      token.abort.abort()
    }
    const chat = this.chats.get(chatId)
    const reply = chat?.messages.findLast(
      (message) => message.role === 'assistant' && !message.turnOutcome,
    )
    if (!chat || !reply) return false
    this.chats.change(chat, () => {
      endReply(chat, reply, outcome, toolError)
    })
    this.tell({ type: 'stopped', sessionId: chatId, messageId: reply.id })
    return true
  }

  /** For chats whose turn runs on the server; entering or leaving twice changes nothing. */
  enterCloud(chatId: string): void {
    this.cloudTurns.add(chatId)
  }

  leaveCloud(chatId: string): void {
    this.cloudTurns.delete(chatId)
  }

  /** The account leaves: its local replies end here, those on the server go on without this device. */
  endAll(): void {
    for (const chatId of [...this.localTurns.keys()]) this.cutOffLocal(chatId, 'stopped')
    this.cloudTurns.clear()
  }
}

/** `gone`: the chat has left this device, alone or with its account. */
type ChatProgress = 'same' | 'moved-on' | 'gone'

/**
 * Marks where a chat stands before the server is asked about it. The returned function says whether
 * the chat has moved on since, so that the answer is out of date: a message was sent, a turn began
 * or ended, or another answer was taken over.
 */
export function markChatProgress(
  { account, chats, turns }: { account: Account; chats: ChatBook; turns: RunningTurns },
  chatId: string,
): () => ChatProgress {
  const { epoch } = account
  const chat = chats.get(chatId)
  const standing = () => [
    turns.submissions.get(chatId),
    chat?.messages.findLast(({ role }) => role === 'user')?.id,
    chat?.cloudTranscript,
    chat?.activeCloudTurn?.turnId,
  ]
  const before = standing()
  return () => {
    if (epoch !== account.epoch || chats.get(chatId) !== chat) return 'gone'
    return standing().every((value, index) => value === before[index]) ? 'same' : 'moved-on'
  }
}
