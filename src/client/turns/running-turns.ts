import { takeTurns } from '@/foundation/async/take-turns'
import type { ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { createStore, type StoreView } from '@/foundation/state/store'
import { withoutEntry } from '@/foundation/values/entries'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { endReply } from '../chats/own-messages'

/** Some lines never answer. Photos may take this long on a slow one. */
const LONGEST_WAIT_MS = 60_000

export type AbortOutcome = 'stopped' | 'interrupted'

/** A turn of this device. What it ends with an old token does nothing. */
export interface LocalTurnToken {
  sessionId: string
  streamId: string
  abort: AbortController
  /** What a stop asked for; absent while nobody stopped the turn. */
  askedOutcome?: AbortOutcome
  /**
   * By their paths, the notes as its model has last read or written them. A reply that goes on later begins
   * without: the texts that it read are shortened by then.
   */
  knownNotes: Map<string, string>
  /** The paths of files that its model has printed, and that were not saved. */
  unsavedPrints: string[]
}

/** How far a chat's turn has come. */
export interface RunningTurn {
  /**
   * `continuing`: a reply that stopped short is to go on, and nothing has come of it yet. `waiting`:
   * too many turns run at once.
   */
  phase: 'continuing' | 'preparing' | 'waiting' | 'running'
  /** The reply that it writes, once that is known. */
  replyId?: string
  /** Of a turn that runs on this device, not on the server. */
  token?: LocalTurnToken
  /** The user has stopped it before the server had its message, whose fate is not known yet. */
  isStopped?: true
}

export interface TurnsByChat {
  /** By the ids of their chats: one without a turn is idle. */
  runningTurns: Readonly<Record<string, RunningTurn>>
}

/** Those that say how far the turn is; each names the reply. */
const PHASES: Partial<Record<ChatStreamEvent['type'], RunningTurn['phase']>> = {
  'session-preparing': 'preparing',
  'turn-slot-wait': 'waiting',
  'response-started': 'running',
  'content-snapshot': 'running',
  'assistant-chunk': 'running',
  delta: 'running',
}

/** Which chats reply, on this device or on the server, and what happens in their turns. */
export class RunningTurns {
  /** One on the server counts once it is known to run: what the last run stored proves nothing. */
  private readonly turns = createStore<TurnsByChat>({ runningTurns: {} })
  /** For the screens. */
  readonly store: StoreView<TurnsByChat> = this.turns
  /** Messages on their way to the server, by their chats. */
  readonly submissions = new Map<string, AbortController>()
  /** Told of each chat in which the user presses stop. */
  readonly stopRequests = new Listeners<string>()
  private readonly sendingOrders = new Map<string, ReturnType<typeof takeTurns>>()
  private readonly listeners = new Listeners<ChatStreamEvent>()

  constructor(private readonly chats: ChatBook) {
    chats.onChange(({ chat, kind }) => kind === 'removed' && this.end(chat.id))
  }

  isRunning(chatId: string): boolean {
    return this.turnOf(chatId) !== undefined
  }

  private turnOf(chatId: string): RunningTurn | undefined {
    return this.turns.get().runningTurns[chatId]
  }

  private put(chatId: string, turn: RunningTurn): void {
    this.turns.set(({ runningTurns }) => ({ runningTurns: { ...runningTurns, [chatId]: turn } }))
  }

  private end(chatId: string): void {
    this.turns.set(({ runningTurns }) => ({ runningTurns: withoutEntry(runningTurns, chatId) }))
  }

  /**
   * For who prepares a turn that doesn't run yet: the returned function says whether the user has
   * pressed stop in the chat since, and listens no longer.
   */
  awaitStop(chatId: string): () => boolean {
    let isStopped = false
    const stopListening = this.stopRequests.add((id) => {
      isStopped ||= id === chatId
    })
    return () => {
      stopListening()
      return isStopped
    }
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
    return this.localTurnOf(chatId)?.streamId
  }

  /** The message may have arrived already: only the server's answer ends the turn. */
  stopSubmission(chatId: string): void {
    const turn = this.turnOf(chatId)
    if (turn) this.put(chatId, { ...turn, isStopped: true })
    this.submissions.get(chatId)?.abort()
  }

  runningChats(): string[] {
    return Object.keys(this.turns.get().runningTurns)
  }

  readonly onEvent = this.listeners.add

  /** A faulty listener ends the delivery of the event, never the turn that tells it. */
  tell(event: ChatStreamEvent): void {
    try {
      this.follow(event)
      this.listeners.notify(event)
    } catch (error) {
      console.error('[Chat] A listener of the chat stream failed:', error)
    }
  }

  private follow({ type, sessionId, messageId: replyId }: ChatStreamEvent): void {
    const turn = this.turnOf(sessionId)
    const phase = PHASES[type]
    if (!turn || !phase || (turn.phase === phase && turn.replyId === replyId)) return
    this.put(sessionId, { ...turn, phase, replyId })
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

  /** Writes a new reply, or on in the given one. Null when a turn already runs in the chat. */
  beginLocal(chatId: string, streamId: string, replyId?: string): LocalTurnToken | null {
    if (this.isRunning(chatId)) return null
    const token: LocalTurnToken = {
      sessionId: chatId,
      streamId,
      abort: new AbortController(),
      knownNotes: new Map(),
      unsavedPrints: [],
    }
    this.put(chatId, { phase: replyId ? 'continuing' : 'running', replyId, token })
    return token
  }

  /** False when the turn had ended before. */
  endLocal(token: LocalTurnToken): boolean {
    if (this.isOver(token)) return false
    this.end(token.sessionId)
    return true
  }

  localTurnOf(chatId: string): LocalTurnToken | undefined {
    return this.turnOf(chatId)?.token
  }

  localTurns(): LocalTurnToken[] {
    return Object.values(this.turns.get().runningTurns).flatMap(({ token }) => token ?? [])
  }

  /** Whether the turn has ended, so that its work may write, ask and tell nothing more. */
  isOver(token: LocalTurnToken): boolean {
    return this.localTurnOf(token.sessionId) !== token
  }

  /**
   * Ends a chat's local turn and its unfinished reply at once, and tells so; the turn's own loop
   * then writes and tells nothing more. False when the chat has no unfinished reply.
   */
  cutOffLocal(chatId: string, outcome: AbortOutcome, toolError?: string): boolean {
    const token = this.localTurnOf(chatId)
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
    if (!this.isRunning(chatId)) this.put(chatId, { phase: 'running' })
  }

  leaveCloud(chatId: string): void {
    this.end(chatId)
  }

  /** The account leaves: its local replies end here, those on the server go on without this device. */
  endAll(): void {
    for (const { sessionId } of this.localTurns()) this.cutOffLocal(sessionId, 'stopped')
    this.turns.set({ runningTurns: {} })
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
