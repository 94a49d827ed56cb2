import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { SessionPersistence } from '@/vault/session-persistence'
import { readStoredSessions, serializeSessionsForStorage } from './stored-chats'

export interface ChatChange {
  chat: ChatSession
  kind: 'added' | 'changed' | 'removed'
}

interface StorageDiagnostics {
  lastPersistError: string | null
  lastPersistAt: string | null
  lastLoadError: string | null
  lastPersistBytes: number
}

/** Says false when there was nothing to change. */
type Edit = (chat: ChatSession) => boolean | undefined

/**
 * The chats of the signed-in profile. Whoever adds or removes one waits for `whenLoaded` first.
 *
 * A reply that streams in is written into its chat without a call: only the listeners of the stream
 * hear of each piece. `save` keeps what has come so far.
 */
export class ChatBook {
  private readonly chats = new Map<string, ChatSession>()
  /** False as well while the chats of another profile take their place. */
  isLoaded = false
  /** The load under way, or the last of several that follow each other. */
  private loading: Promise<void> | null = null
  /** Already followed, so that a write is reported once however many asked for it. */
  private followedWrite: Promise<unknown> | null = null
  private readonly changes = new Listeners<ChatChange>()
  private readonly loads = new Listeners()

  readonly diagnostics: StorageDiagnostics = {
    lastPersistError: null,
    lastPersistAt: null,
    lastLoadError: null,
    lastPersistBytes: 0,
  }

  constructor(
    private readonly profileId: () => string,
    private readonly storage = new SessionPersistence(),
  ) {}

  get(id: string): ChatSession | undefined {
    return this.chats.get(id)
  }

  require(id: string): ChatSession {
    const chat = this.chats.get(id)
    if (!chat) throw new Error('Session not found')
    return chat
  }

  all(): ChatSession[] {
    return [...this.chats.values()]
  }

  /** False for a record whose chat was deleted, or left with its account. */
  has(chat: ChatSession): boolean {
    return this.chats.get(chat.id) === chat
  }

  add(chat: ChatSession): void {
    this.chats.set(chat.id, chat)
    this.save()
    this.tell({ chat, kind: 'added' })
  }

  remove(id: string): void {
    const chat = this.chats.get(id)
    if (!chat) return
    this.chats.delete(id)
    this.write({ mayBeEmpty: true })
    this.tell({ chat, kind: 'removed' })
  }

  /** Saves and tells. A chat that has left the book stays as it is. */
  change(chat: ChatSession, edit: Partial<ChatSession> | Edit): void {
    if (!this.has(chat)) return
    const outcome = typeof edit === 'function' ? edit(chat) : Object.assign(chat, edit)
    if (outcome === false) return
    this.save()
    this.announce(chat)
  }

  /** A message that changes is replaced, so that its row alone is drawn again. */
  changeMessage(chatId: string, messageId: string, changes: Partial<ChatMessage>): void {
    const chat = this.chats.get(chatId)
    if (!chat?.messages.some(({ id }) => id === messageId)) return
    const messages = chat.messages.map((message) =>
      message.id === messageId ? { ...message, ...changes } : message,
    )
    this.change(chat, { messages })
  }

  /** For news about a chat that its record does not hold. */
  announce(chat: ChatSession): void {
    if (this.has(chat)) this.tell({ chat, kind: 'changed' })
  }

  readonly onChange = this.changes.add

  /** Heard before anybody who waits for the chats gets them, also after each change of account. */
  readonly onLoaded = this.loads.add

  async whenLoaded(): Promise<void> {
    if (!this.isLoaded && !this.loading) void this.load()
    while (this.loading) await this.loading
  }

  /**
   * Forgets the chats of the profile before and loads those of the one now bound. What prepares
   * that profile runs first, so that nobody adds a chat to one half bound.
   */
  load(prepareProfile = async () => {}): Promise<void> {
    const load = (this.loading ?? Promise.resolve())
      .then(() => this.loadProfile(prepareProfile))
      .finally(() => {
        if (this.loading === load) this.loading = null
      })
    this.loading = load
    return load
  }

  /** Queues a write of all chats as they are when it begins. */
  save(): void {
    this.write()
  }

  /**
   * Ends when all changes so far are in the file, or have failed to get there. What the user did
   * counts as done only then: the app may be closed the moment after. Without anybody who waits,
   * writes rest between each other.
   */
  async whenSaved(): Promise<void> {
    await this.whenLoaded()
    await this.storage.whenWritten()
  }

  /** An empty list replaces a stored one only when the user deleted the last chat. */
  private write(options: { mayBeEmpty?: boolean } = {}): void {
    if (!this.isLoaded) {
      void this.whenLoaded().then(() => this.write(options))
      return
    }
    const currentList = () => ({
      isEmpty: this.chats.size === 0,
      text: serializeSessionsForStorage(this.all()),
    })
    this.followWrite(this.storage.persistSessionsJson(currentList, options))
  }

  private async loadProfile(prepareProfile: () => Promise<void>): Promise<void> {
    await prepareProfile()
    await this.storage.whenWritten()
    // The old chats leave together with their file, so that none gets into another profile's.
    this.isLoaded = false
    this.chats.clear()
    const profile = this.profileId()
    try {
      await this.storage.setProfile(profile)
      const text = await this.storage.loadSessionsJson()
      const chats = text ? readStoredSessions(text) : []
      for (const chat of chats) this.chats.set(chat.id, chat)
      this.diagnostics.lastLoadError = null
      console.info(
        `[sessions:migrate] in-memory hydrate complete: ${chats.length} session(s) for ${profile}`,
      )
    } catch (error) {
      this.diagnostics.lastLoadError = String(error)
      console.error('[sessions:migrate] failed to hydrate sessions into memory:', error)
    }
    this.isLoaded = true
    this.storage.releaseHydratedPayload()
    this.loads.notifyEach(undefined, (error) =>
      console.error('[Sessions] A listener failed after the chats were loaded:', error),
    )
  }

  private followWrite(write: Promise<number | null>): void {
    if (write === this.followedWrite) return
    this.followedWrite = write
    const report = (news: Partial<StorageDiagnostics>) =>
      Object.assign(this.diagnostics, news, { lastPersistAt: new Date().toISOString() })
    write.then(
      (lastPersistBytes) => {
        if (lastPersistBytes !== null) report({ lastPersistBytes, lastPersistError: null })
      },
      (error) => {
        report({ lastPersistError: String(error) })
        console.error('[Sessions] persist failed:', {
          bytes: this.diagnostics.lastPersistBytes,
          sessions: this.chats.size,
          isQuotaExceeded: isQuotaExceededError(error),
          error,
        })
      },
    )
  }

  private tell(change: ChatChange): void {
    this.changes.notifyEach(change, (error) =>
      console.error('[Sessions] A listener failed after a change of a chat:', error),
    )
  }
}

/** Browsers and phones tell a full disk in different ways. */
function isQuotaExceededError(error: unknown): boolean {
  if (!(error instanceof Error)) return /quota/i.test(String(error))
  const code = 'code' in error ? error.code : undefined
  return error.name === 'QuotaExceededError' || code === 22 || /quota/i.test(error.message)
}
