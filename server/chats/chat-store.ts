import { randomUUID } from 'node:crypto'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { ApiError } from '../core/api-error'
import type { MediaStore } from '../core/media-store'
import type { StateFolder } from '../core/state-folder'
import { type Chat, chatRef, type StoredMessage } from './chat-record'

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

  constructor(
    private readonly state: StateFolder,
    private readonly media: MediaStore,
  ) {}

  all(accountId: string): Chat[] {
    const names = this.state.names(`${accountId}/chats/`)
    return names.flatMap((name) => this.state.find<Chat>(name)?.value ?? [])
  }

  /** The account's chat of this id; other accounts' chats don't exist for it. */
  get(accountId: string, chatId: string): Chat {
    const chat = this.state.find<Chat>(nameOf({ accountId, id: chatId }))?.value
    if (chat) return chat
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
    this.state.record<Chat>(nameOf(chat), () => chat).save()
    return chat
  }

  add(chat: Chat, message: NewMessage): StoredMessage {
    const now = new Date().toISOString()
    const stored: StoredMessage = {
      id: randomUUID(),
      createdAt: now,
      ...message,
      updatedAt: now,
      ordinal: chat.nextOrdinal++,
      revision: 0,
    }
    chat.messages.push(stored)
    this.changed(chat, stored)
    return stored
  }

  /** Keeps a change that is not part of the transcript. */
  save(chat: Chat): void {
    this.state.find(nameOf(chat))?.save()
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
    this.save(chat)
  }

  /** Removes a message and all after it; tells how many went. */
  rewind(chat: Chat, messageId: string): number {
    const index = chat.messages.findIndex(({ id }) => id === messageId)
    if (index < 0) throw new ApiError(404, 'That message is not in this chat', 'MESSAGE_NOT_FOUND')
    const gone = chat.messages.splice(index)
    this.changed(chat)
    chat.removed.push(...gone.map(({ id }) => ({ id, revision: chat.revision })))
    chat.unanswered = chat.unanswered.filter((id) => !gone.some((message) => message.id === id))
    return gone.length
  }

  /** Deletes the chat with its images and files. */
  remove(chat: Chat): void {
    chat.unanswered = []
    this.state.remove(nameOf(chat))
    this.media.remove(chat.accountId, chatRef(chat))
  }

  announce(notice: ChatNotice): void {
    this.listeners.notify(notice)
  }

  readonly onNotice = this.listeners.add
}

const nameOf = ({ accountId, id }: Pick<Chat, 'accountId' | 'id'>) => `${accountId}/chats/${id}`
