import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import { ChatNotifyClient } from '@/api/chat/notify-client'
import type { ChatNotifySessionUpdate } from '@/api/chat/notify-messages'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { RunningTurns } from '../turns/running-turns'
import type { ChatRegistry } from './chat-registry'
import type { ChatSync } from './chat-sync'
import type { TranscriptMemory } from './transcript-memory'

/** The socket may miss something, so the chat on screen is looked after this often as well. */
const CLOUD_FOCUSED_POLL_MS = 15_000

/** A burst of notices about other chats costs one listing. */
const CHAT_NOTIFY_REGISTRY_DEBOUNCE_MS = 2000

interface ChatNewsParts {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  memory: TranscriptMemory
  sync: Pick<ChatSync, 'poll'>
  registry: Pick<ChatRegistry, 'ensureFresh' | 'keepFresh'>
  onUpdate: (update: ChatNotifySessionUpdate) => void
  /** Called when the socket is open again: it may have missed something. */
  onReady: () => void
  onAuthRejected: () => void
}

/** Hears over a socket what happens in cloud chats, and brings it to this device. */
export class ChatNews {
  readonly socket: ChatNotifyClient
  private readonly polling = new Set<string>()
  private readonly pollingAgain = new Set<string>()
  private listing: ReturnType<typeof setTimeout> | undefined
  private focusTimer: ReturnType<typeof setInterval> | undefined

  constructor(private readonly parts: ChatNewsParts) {
    const { account, onAuthRejected } = parts
    this.socket = new ChatNotifyClient({
      getAuth: () => account.cloudAuth(),
      onSessionUpdated: (update) => this.receive(update),
      onEgressChanged: () => {},
      onReady: () => this.catchUp(),
      onAuthRejected,
    })
    account.onChange(() => this.socket.sync())
  }

  /** The screen tells which chat it shows; null when it shows none. */
  focus(sessionId: string | null): void {
    const { chats, memory } = this.parts
    const id = sessionId?.trim() || null
    memory.focusedId = id
    clearInterval(this.focusTimer)
    if (!id) {
      memory.release('unfocus')
      return
    }
    const chat = chats.get(id)
    if (!chat) return
    memory.recordUse(chat)
    if (!chat.cloudChat) return
    this.focusTimer = setInterval(
      () => void this.lookAfter(memory.focusedId ?? id),
      CLOUD_FOCUSED_POLL_MS,
    )
    this.list()
  }

  receive(update: ChatNotifySessionUpdate): void {
    const { chats, memory, onUpdate } = this.parts
    onUpdate(update)
    const chat = findSessionByAnyId(chats.all(), update.sessionId)
    if (!chat?.cloudChat || chat.id !== memory.focusedId) {
      // The listing names a reply from its beginning on: only this tells a list that it has its last words.
      if (chat) chats.announce(chat)
      this.listSoon()
      return
    }
    const revision = chat.cloudTranscript?.revision
    if (revision === undefined || revision < update.revision) void this.poll(chat.id)
  }

  private catchUp(): void {
    this.parts.onReady()
    this.listSoon()
    const { focusedId } = this.parts.memory
    if (focusedId) void this.poll(focusedId)
  }

  /** The list tells of the chat on screen, too. While it rests, that is asked for alone. */
  private async lookAfter(chatId: string): Promise<void> {
    const { turns, registry } = this.parts
    if (turns.isRunning(chatId) || (await registry.keepFresh())) return
    await this.poll(chatId)
  }

  private list(): void {
    void this.parts.registry.ensureFresh(true)
  }

  private listSoon(): void {
    this.listing ??= setTimeout(() => {
      this.listing = undefined
      this.list()
    }, CHAT_NOTIFY_REGISTRY_DEBOUNCE_MS)
  }

  /** Notices that arrive during the poll cause one more. */
  private async poll(chatId: string): Promise<void> {
    if (this.polling.has(chatId)) {
      this.pollingAgain.add(chatId)
      return
    }
    this.polling.add(chatId)
    do {
      this.pollingAgain.delete(chatId)
      await this.parts.sync.poll(chatId).catch(() => null)
    } while (this.pollingAgain.has(chatId))
    this.polling.delete(chatId)
  }
}
