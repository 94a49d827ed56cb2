import { streamCloudTurnEvents } from '@/api/turn-events/stream'
import type { EngineTurnEvent } from '@/api/turn-events/turn-events'
import { errorText } from '@/foundation/async/error-text'
import type { ChatSession, CloudTurnRef } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { ChatSync } from '../cloud-chat/chat-sync'
import type { RunningTurns } from '../turns/running-turns'

/** The last one serves every later attempt. */
const CLOUD_STREAM_RETRY_DELAYS_MS = [2000, 5000, 10_000, 30_000]

/**
 * A phone that changes its network leaves streams behind that neither bring anything nor end. The
 * wait doubles while the server has no news either, as during a long search.
 */
const FIRST_SILENCE_MS = 20_000
const LONGEST_SILENCE_MS = 5 * 60_000

interface TurnStream {
  turnId: string
  /** The last event that is in the chat's record. */
  seq: number
  /** The next change of the chat opens another one. */
  isLost: boolean
  isReceiving: boolean
  timer?: ReturnType<typeof setTimeout>
  close: () => void
}

interface TurnStreamParts {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  sync: Pick<ChatSync, 'refresh'>
  /** Takes an event over into the chat's record, together with its number. */
  receive: (chat: ChatSession, event: EngineTurnEvent) => void
}

/**
 * Follows the cloud turns that the chats' records name, each from the last event that its record
 * holds. A record from the last run counts only after the first look at the server.
 */
export class TurnStreams {
  private readonly streams = new Map<string, TurnStream>()
  /** Turns whose last stream broke before it brought anything. */
  private readonly silentTurns = new Set<string>()
  /** How long the streams of a turn may bring nothing now. */
  private readonly patience = new Map<string, number>()

  constructor(private readonly parts: TurnStreamParts) {
    parts.chats.onChange(({ chat, kind }) => {
      if (kind === 'removed') this.close(chat.id)
      else this.follow(chat)
    })
  }

  closeAll(): void {
    for (const chatId of [...this.streams.keys()]) this.close(chatId)
  }

  close(chatId: string): void {
    const stream = this.streams.get(chatId)
    if (!stream) return
    this.streams.delete(chatId)
    clearTimeout(stream.timer)
    stream.close()
  }

  private follow(chat: ChatSession): void {
    const { id, activeCloudTurn: turn } = chat
    const stream = this.streams.get(id)
    if (stream?.isReceiving) return
    if (!turn || !this.parts.turns.isRunning(id)) {
      this.close(id)
      return
    }
    const isInStep = stream?.turnId === turn.turnId && stream.seq === turn.lastSeq
    if (!isInStep || stream.isLost) this.open(chat, turn)
  }

  private open(chat: ChatSession, { turnId, lastSeq }: CloudTurnRef): void {
    this.close(chat.id)
    const auth = this.parts.account.cloudAuth()
    if (!auth) return
    const stream: TurnStream = {
      turnId,
      seq: lastSeq,
      isLost: false,
      isReceiving: false,
      close: () => {},
    }
    this.streams.set(chat.id, stream)
    stream.close = streamCloudTurnEvents(
      auth,
      turnId,
      lastSeq,
      (event) => this.receive(chat, stream, event),
      (error) => this.handleBreak(chat.id, stream, error),
    )
    this.awaitEvent(chat.id, stream)
  }

  private receive(chat: ChatSession, stream: TurnStream, event: EngineTurnEvent): void {
    this.silentTurns.delete(stream.turnId)
    this.patience.delete(stream.turnId)
    this.awaitEvent(chat.id, stream)
    stream.isReceiving = true
    try {
      this.parts.receive(chat, event)
    } finally {
      stream.isReceiving = false
      stream.seq = chat.activeCloudTurn?.lastSeq ?? event.seq ?? stream.seq
    }
    this.follow(chat)
  }

  private handleBreak(chatId: string, stream: TurnStream, error: unknown): void {
    console.warn('[CloudChat] SSE error:', errorText(error))
    clearTimeout(stream.timer)
    // Where only streams fail, every refresh would at once open the next one.
    if (this.silentTurns.has(stream.turnId)) this.recoverLater(chatId, stream, 0)
    else void this.recover(chatId, stream, 0)
    this.silentTurns.add(stream.turnId)
  }

  /** Asks the server how the turn stands, again and again until it answers. */
  private async recover(chatId: string, stream: TurnStream, attempt: number): Promise<void> {
    const { chats, sync } = this.parts
    const isCurrent = () => this.streams.get(chatId) === stream
    if (!isCurrent()) return
    stream.isLost = true
    const outcome = await sync.refresh(chatId)
    if (!isCurrent()) return
    const chat = chats.get(chatId)
    if (outcome === 'ok' && chat) {
      this.follow(chat)
      return
    }
    stream.isLost = false
    this.recoverLater(chatId, stream, attempt)
  }

  private recoverLater(chatId: string, stream: TurnStream, attempt: number): void {
    const delays = CLOUD_STREAM_RETRY_DELAYS_MS
    const delay = delays[Math.min(attempt, delays.length - 1)]
    clearTimeout(stream.timer)
    stream.timer = setTimeout(() => void this.recover(chatId, stream, attempt + 1), delay)
  }

  private awaitEvent(chatId: string, stream: TurnStream): void {
    const wait = this.patience.get(stream.turnId) ?? FIRST_SILENCE_MS
    clearTimeout(stream.timer)
    stream.timer = setTimeout(() => {
      this.patience.set(stream.turnId, Math.min(wait * 2, LONGEST_SILENCE_MS))
      void this.recover(chatId, stream, 0)
    }, wait)
  }
}
