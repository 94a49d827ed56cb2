import type { ChatSession } from '@/foundation/records/chat-records'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { SessionPersistence } from '@/vault/session-persistence'
import { ChatBook } from './chat-book'

/** For tests: a chat book in memory, with these chats. */
export async function openTestBook(...chats: ChatSession[]): Promise<ChatBook> {
  const book = new ChatBook(() => 'u1', new SessionPersistence(createMemoryFiles()))
  await book.whenLoaded()
  for (const chat of chats) book.add(chat)
  return book
}
