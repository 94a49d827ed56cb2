import { randomUUID } from 'node:crypto'
import { isFork } from '@/foundation/records/chat-interactions'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { ApiError } from '../core/api-error'
import type { MediaStore } from '../core/state/media-store'
import type { StateFolder } from '../core/state/state-folder'
import { type Chat, chatRef, type StoredMessage } from './record'
import { readChats, StoredChat, withItsEnd } from './stored-chat'

/** Told to the account's other devices over the chat-notify socket. */
export interface ChatNotice {
  chat: Chat
  /** Such as `message`, `turn-done`, `timer-fire` or `read`. */
  reason: string
  preview?: { text: string; messageId?: string }
}

export type NewMessage = Partial<ChatMessage> & Pick<ChatMessage, 'role' | 'content'>

/** All cloud chats: one record each, changed in place and then reported with `changed`. */
export class ChatStore {
  private readonly listeners = new Listeners<ChatNotice>()
  private readonly removals = new Listeners<Chat>()
  private readonly accounts = new Map<string, Map<string, StoredChat>>()
  /** Listings are asked for page by page, and by each device every few seconds. */
  private readonly listings = new Map<string, Map<string, Chat[]>>()

  constructor(
    private readonly state: StateFolder,
    private readonly media: MediaStore,
  ) {}

  all(accountId: string): Chat[] {
    return [...this.chatsOf(accountId).values()].map(({ chat }) => chat)
  }

  /** The chats that devices list, the newest first. */
  listed(accountId: string, status: string): readonly Chat[] {
    const listings = this.listings.get(accountId) ?? new Map<string, Chat[]>()
    this.listings.set(accountId, listings)
    const known = listings.get(status)
    if (known) return known
    const listing = this.all(accountId)
      .filter((chat) => !chat.unlisted && chat.status === status)
      // A chat that moved while pages are read would be missed, and count as deleted.
      .sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    listings.set(status, listing)
    return listing
  }

  /** The account's chat of this id; other accounts' chats don't exist for it. */
  get(accountId: string, chatId: string): Chat {
    const stored = this.chatsOf(accountId).get(chatId)
    if (stored) return stored.chat
    throw new ApiError(404, 'Chat session not found', 'SESSION_NOT_FOUND')
  }

  create(accountId: string, fields: Partial<Chat> & Pick<Chat, 'title'>): Chat {
    const now = new Date().toISOString()
    const chat: Chat = {
      id: randomUUID(),
      accountId,
      status: 'active',
      createdAt: now,
      updatedAt: now,
      revision: 1,
      nextOrdinal: 1,
      lastReadOrdinal: 0,
      modelId: 'auto',
      modelSelection: true,
      messages: [],
      removed: [],
      unanswered: [],
      files: [],
      ...fields,
    }
    this.chatsOf(accountId).set(chat.id, new StoredChat(this.state.rows, chat))
    this.listings.delete(accountId)
    this.save(chat)
    return chat
  }

  /** A chat that a device asks for. One that can't be written is gone again: it will be asked for again. */
  createNow(accountId: string, fields: Partial<Chat> & Pick<Chat, 'title'>): Chat {
    const chat = this.create(accountId, fields)
    const chats = this.chatsOf(accountId)
    const stored = chats.get(chat.id)
    try {
      if (stored) this.state.writes.writeNow(stored)
    } catch (error) {
      if (stored) this.state.writes.drop(stored)
      chats.delete(chat.id)
      this.listings.delete(accountId)
      throw error
    }
    return chat
  }

  /** Changes a chat and writes it. What can't be written is taken back: it will be sent again. */
  changeNow<Result>(chat: Chat, change: () => Result): Result {
    const { messages, removed, unanswered } = chat
    const before = { messages: [...messages], removed: [...removed], unanswered: [...unanswered] }
    const result = change()
    const stored = this.chatsOf(chat.accountId).get(chat.id)
    try {
      if (stored) this.state.writes.writeNow(stored)
    } catch (error) {
      Object.assign(chat, before)
      throw error
    }
    return result
  }

  add(chat: Chat, message: NewMessage): StoredMessage {
    const now = new Date().toISOString()
    const stored: StoredMessage = withItsEnd({
      id: randomUUID(),
      createdAt: now,
      ...message,
      updatedAt: now,
      ordinal: chat.nextOrdinal++,
      revision: 0,
    })
    chat.messages.push(stored)
    this.changed(chat, stored)
    return stored
  }

  /** Keeps a change that is not part of the transcript. */
  save(chat: Chat): void {
    const stored = this.chatsOf(chat.accountId).get(chat.id)
    if (!stored) return
    if (stored.listedStatus !== chat.status) this.listings.delete(chat.accountId)
    stored.listedStatus = chat.status
    this.state.writes.add(stored)
  }

  /** Writes all changes at once: for what devices are told outside of the request that changed it. */
  writeNow(): void {
    this.state.flush()
  }

  /** Keeps a change of the transcript, with the messages that changed. */
  changed(chat: Chat, ...messages: StoredMessage[]): void {
    const now = new Date().toISOString()
    chat.revision += 1
    chat.updatedAt = now
    for (const message of messages) {
      message.revision = chat.revision
      message.updatedAt = now
    }
    this.chatsOf(chat.accountId).get(chat.id)?.markChanged(messages)
    this.save(chat)
  }

  /** Where a message stands; throws where it isn't in the chat. */
  placeOf(chat: Chat, messageId: string): number {
    const index = chat.messages.findIndex(({ id }) => id === messageId)
    if (index >= 0) return index
    throw new ApiError(404, 'That message is not in this chat', 'MESSAGE_NOT_FOUND')
  }

  /** Removes a message and all after it; tells how many went. */
  rewind(chat: Chat, messageId: string): number {
    const gone = chat.messages.splice(this.placeOf(chat, messageId))
    if (isFork({ messages: gone })) chat.isRewrittenFork = true
    this.changed(chat, ...gone)
    chat.removed.push(...gone.map(({ id }) => ({ id, revision: chat.revision })))
    chat.unanswered = chat.unanswered.filter((id) => !gone.some((message) => message.id === id))
    return gone.length
  }

  /** Deletes the chat with its images and files. */
  remove(chat: Chat): void {
    chat.unanswered = []
    const chats = this.chatsOf(chat.accountId)
    const stored = chats.get(chat.id)
    if (!stored) return
    this.state.writes.drop(stored)
    stored.remove()
    chats.delete(chat.id)
    this.listings.delete(chat.accountId)
    this.media.remove(chat.accountId, chatRef(chat))
    this.removals.notify(chat)
  }

  announce(notice: ChatNotice): void {
    this.listeners.notify(notice)
  }

  readonly onNotice = this.listeners.add

  /** For what is under way in a chat, and costs: it ends with the chat. */
  readonly onRemoved = this.removals.add

  private chatsOf(accountId: string): Map<string, StoredChat> {
    const known = this.accounts.get(accountId)
    if (known) return known
    const chats = readChats(this.state, accountId)
    this.accounts.set(accountId, chats)
    return chats
  }
}
