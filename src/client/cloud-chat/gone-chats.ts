import type { ChatSession, MessageImage } from '@/foundation/records/chat-records'
import { Listeners, type Unsubscribe } from '@/foundation/state/listeners'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'

/** What the user wrote in a chat that was deleted elsewhere before the server had it. */
interface UnsentWords {
  chatTitle: string
  text: string
  images: MessageImage[]
}

/** Takes chats off this device that the server no longer has. */
export class GoneChats {
  /** What was found before anybody listened, by the account that wrote it. */
  private readonly waiting: { profileId: string; words: UnsentWords }[] = []
  private readonly listeners = new Listeners<UnsentWords>()
  private readonly goneListeners = new Listeners<ChatSession>()

  constructor(
    private readonly account: Pick<Account, 'profileId'>,
    private readonly chats: ChatBook,
  ) {}

  remove(chat: ChatSession): void {
    const unsent = chat.messages.filter(({ role, clientDelivery }) =>
      Boolean(role === 'user' && clientDelivery),
    )
    this.chats.remove(chat.id)
    if (unsent.length === 0) {
      this.goneListeners.notify(chat)
      return
    }
    const words = {
      chatTitle: chat.title,
      text: unsent.flatMap(({ content }) => content || []).join('\n'),
      images: unsent.flatMap(({ images }) => images ?? []),
    }
    if (this.listeners.count > 0) this.listeners.notify(words)
    else this.waiting.push({ profileId: this.account.profileId, words })
  }

  /** Hears of the chats that held no unsent words. */
  readonly onChatGone = this.goneListeners.add

  /** What waits goes to the first listener, at once, unless another account has signed in since. */
  readonly onUnsentWords = (listener: (words: UnsentWords) => void): Unsubscribe => {
    const unsubscribe = this.listeners.add(listener)
    for (const { profileId, words } of this.waiting.splice(0)) {
      if (profileId === this.account.profileId) listener(words)
    }
    return unsubscribe
  }
}
