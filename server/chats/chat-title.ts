import { titleInAnswer } from '@/engine/reply/plain-line'
import type { ServerCore } from '../core/server-core'
import { collectCompletion } from '../model/collected-completion'
import type { Chat, StoredMessage } from './chat-record'

const UNNAMED = ['', 'New Chat', 'New chat', '新对话', '新会话']
const MAX_LETTERS = 48
const PROMPT =
  "Summarize the user's intent into a short and concise chat title. Output ONLY the title, no quotes or prefix."

/** Names a new chat after its first message: at once, and better when the model has thought. */
export async function nameChat(
  core: ServerCore,
  chat: Chat,
  message: StoredMessage,
): Promise<void> {
  const { chats, model } = core
  if (!UNNAMED.includes(chat.title.trim())) return
  const text = message.content || message.images?.[0]?.fileName || 'Image'
  const first = text.slice(0, MAX_LETTERS).trim()
  chat.title = first
  chats.save(chat)
  try {
    const messages = [
      { role: 'system' as const, content: PROMPT },
      { role: 'user' as const, content: text },
    ]
    const { choices } = await collectCompletion(await model.complete({ messages, max_tokens: 256 }))
    const title = titleInAnswer(choices[0].message.content)
    if (!title || chat.title !== first) return
    chat.title = title.slice(0, MAX_LETTERS)
    chats.save(chat)
    chats.announce({ chat, reason: 'renamed' })
  } catch {
    // The first words of the message serve as well.
  }
}
