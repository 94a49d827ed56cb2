import { classifyFreeChatInterrupt } from '@/engine/free-chat/interrupt-decision'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { keepImages } from './message-images'
import type { Chat, StoredMessage } from './record'

const isRunning = ({ status }: ToolExecution) => status === 'running'

/** Free chat: the user writes on while a reply runs. */
export function registerFreeChat({ signedIn, chats, turns, media }: ServerCore): void {
  signedIn.post('/api/chat/sessions/:id/free-chat/insert', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const body = await readBody(c)
    const content = nonEmptyTrimmed(body.content) ?? ''
    const images = keepImages(chat, body.images, media)
    if (!content && images.length === 0) throw new ApiError(400, 'A message is required.')
    chat.freeChat = true
    const message = chats.changeNow(chat, () => {
      const inserted = chats.add(chat, {
        role: 'user',
        content,
        origin: 'free-chat-insert',
        quoteMessageId: nonEmptyTrimmed(body.quoteMessageId),
        ...(images.length > 0 && { images }),
      })
      chat.unanswered.push(inserted.id)
      return inserted
    })
    turns.answerNext(account, chat)
    return c.json({ userMessageId: message.id })
  })

  signedIn.post('/api/chat/sessions/:id/free-chat/interrupt', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const newUserMessage = requiredText(await readBody(c), 'content')
    const turn = turns.of(chat)
    const interrupt = classifyFreeChatInterrupt({
      newUserMessage,
      assistantCanonicalContent: turn?.reply.content ?? '',
      hasRunningTool: turn?.reply.toolExecutions?.some(isRunning) ?? false,
    })
    if (!interrupt.valuableFollowUp) {
      leaveUnanswered(chat, newUserMessage.trim())
      chats.save(chat)
    }
    const interrupted = turn !== undefined && interrupt.action === 'interrupt'
    if (interrupted) await turns.end(chat, 'interrupted')
    return c.json({ interrupt, interrupted })
  })
}

/** A mere "ok" or an emoji needs no answer. The user may have written more since. */
function leaveUnanswered(chat: Chat, text: string): void {
  const isMeant = ({ id, content, images }: StoredMessage) =>
    content === text && !images?.length && chat.unanswered.includes(id)
  const message = chat.messages.findLast(isMeant)
  chat.unanswered = chat.unanswered.filter((id) => id !== message?.id)
}
