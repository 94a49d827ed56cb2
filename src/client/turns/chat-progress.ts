import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { RunningTurns } from './running-turns'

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
    chat?.cloudTranscript,
    chat?.activeCloudTurn?.turnId,
  ]
  const before = standing()
  return () => {
    if (epoch !== account.epoch || chats.get(chatId) !== chat) return 'gone'
    return standing().every((value, index) => value === before[index]) ? 'same' : 'moved-on'
  }
}
