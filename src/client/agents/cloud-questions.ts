import type { AskUserStore } from '@/engine/ask-user-store'
import { toDeferredAskInteraction, upsertInteraction } from '@/foundation/records/chat-interactions'
import type { AskUserRequest } from '@/foundation/records/chat-records'
import type { ChatBook } from '../chats/chat-book'

/** What the agents of cloud chats ask the user while their turns run. */
export class CloudQuestions {
  constructor(
    private readonly chats: ChatBook,
    private readonly store: AskUserStore,
  ) {}

  /** Shows the question of a running turn: at its message when the turn does not wait for it. */
  adopt(chatId: string, turnId: string, question: Partial<AskUserRequest>): void {
    const { id, questions } = question
    if (!id || !questions?.length || this.attach(chatId, turnId, question)) return
    const createdAt = question.createdAt || new Date().toISOString()
    this.store.adoptCloudRequest(
      { ...question, id, questions, sessionId: chatId, createdAt },
      turnId,
    )
  }

  /** False when there is no message to hold it. */
  private attach(chatId: string, turnId: string, question: Partial<AskUserRequest>): boolean {
    const interaction = toDeferredAskInteraction(question, turnId)
    const message = this.chats.get(chatId)?.messages.find(({ id }) => id === question.messageId)
    if (!interaction || !message) return false
    const known = message.interactions?.find(({ id }) => id === interaction.id)
    if (known && known.status !== 'pending') return true
    const interactions = upsertInteraction(message.interactions, interaction)
    this.chats.changeMessage(chatId, message.id, { interactions })
    return true
  }

  answered(questionId: string): void {
    this.store.clearCloudRequest(questionId)
  }

  turnEnded(chatId: string): void {
    this.store.clearCloudSession(chatId)
  }
}
