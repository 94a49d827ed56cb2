import { buildLlmRequestMetadata } from '@/engine/llm/llm-request-tags'
import { createLlmSession, serverSessionTitle, updateLlmSession } from '@/engine/llm/llm-sessions'
import { APP_VERSION } from '@/foundation/build-config'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { JsonObject } from '@/foundation/values/json-values'
import { platformName } from '@/platform/platform-name'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'

/** The server's records of local chats, to which it books their model calls. */
export class LlmSessions {
  private readonly inflight = new Map<string, Promise<string | undefined>>()

  constructor(
    private readonly account: Account,
    private readonly chats: ChatBook,
  ) {}

  /** Makes the record when the chat has none yet; nothing when that fails. */
  async ensure(chatId: string): Promise<string | undefined> {
    const chat = this.chats.get(chatId)
    if (!chat || !this.keeper()) return undefined
    if (chat.llmSessionId) return chat.llmSessionId
    const creation =
      this.inflight.get(chatId) ??
      this.create(chat).finally(() => {
        this.inflight.delete(chatId)
      })
    this.inflight.set(chatId, creation)
    return creation
  }

  /** What tells the proxy which chat, stream and message a call serves. */
  async metadataFor(
    chatId: string,
    streamId?: string,
    messageId?: string,
  ): Promise<JsonObject | undefined> {
    return buildLlmRequestMetadata({
      llmSessionId: await this.ensure(chatId),
      llmSessionTitle: this.chats.get(chatId)?.title,
      streamId,
      messageId,
      client: platformName === 'ios' ? 'ios' : 'android',
      appVersion: APP_VERSION,
    })
  }

  rename(chatId: string, title: string): void {
    const auth = this.keeper()
    const llmSessionId = this.chats.get(chatId)?.llmSessionId
    if (!auth || !llmSessionId || !serverSessionTitle(title)) return
    updateLlmSession({ ...auth, llmSessionId, title }).catch((error) =>
      console.warn('[mobile] sync LLM session title failed:', error),
    )
  }

  /** Only a server that the sign-in named keeps records of local chats. */
  private keeper() {
    return this.account.state.webUrl ? this.account.auth() : null
  }

  private async create(chat: ChatSession): Promise<string | undefined> {
    const auth = this.keeper()
    if (!auth) return undefined
    try {
      const { id } = await createLlmSession({ ...auth, title: chat.title })
      if (!this.chats.has(chat)) return undefined
      chat.llmSessionId = id
      this.chats.save()
      return id
    } catch (error) {
      console.warn('[mobile] create LLM session failed:', error)
      return undefined
    }
  }
}
