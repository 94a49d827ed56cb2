import { streamSSE } from 'hono/streaming'
import { nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { nameChat } from './chat-title'
import { keepImages } from './message-images'

const KEEP_ALIVE_MS = 15_000

/** Sending a message, following its reply, stopping it. */
export function registerTurns(core: ServerCore): void {
  const { signedIn, chats, turns, media } = core

  signedIn.post('/api/chat/sessions/:id/turns', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const body = await readBody(c)
    const content = nonEmptyTrimmed(body.content) ?? ''
    const rewindTo = nonEmptyTrimmed(body.rewindFromMessageId)
    if (rewindTo) {
      await turns.end(chat, 'stopped')
    } else if (turns.of(chat)) {
      if (chat.freeChat) {
        throw new ApiError(409, 'A reply is running; insert the message', 'USE_FREE_CHAT_INSERT')
      }
      throw new ApiError(429, 'A reply is running in this chat', 'TURN_CONCURRENT_LIMIT')
    }
    turns.checkLimit(account)
    const images = keepImages(chat, body.images, media)
    if (!content && images.length === 0) throw new ApiError(400, 'A message is required.')
    if (rewindTo) chats.rewind(chat, rewindTo)

    const modelId = nonEmptyTrimmed(body.modelId)
    chat.modelId = !modelId || modelId === 'auto' ? 'auto' : `online:${modelId}`
    const message = chats.add(chat, {
      role: 'user',
      content,
      quoteMessageId: nonEmptyTrimmed(body.quoteMessageId),
      ...(images.length > 0 && { images }),
    })
    chat.lastReadOrdinal = message.ordinal
    void nameChat(core, chat, message)
    const turn = turns.start(account, chat, {
      question: message,
      reasoningEffort: nonEmptyTrimmed(body.reasoningEffort),
      language: oneOf(body.locale, ['en', 'zh']),
    })
    return c.json({
      turnId: turn.id,
      streamId: turn.streamId,
      assistantMessageId: turn.reply.id,
      userMessageId: message.id,
    })
  })

  signedIn.get('/api/chat/turns/:turnId/events', (c) => {
    const turn = turns.get(c.var.account, c.req.param('turnId'))
    const afterSeq = Number(c.req.query('after_seq')) || 0
    const { signal } = c.req.raw
    return streamSSE(c, async (stream) => {
      const beat = setInterval(() => void stream.write(': still here\n\n'), KEEP_ALIVE_MS)
      try {
        for await (const event of turn.follow(afterSeq, signal)) {
          await stream.writeSSE({ data: JSON.stringify(event) })
        }
      } finally {
        clearInterval(beat)
      }
    })
  })

  signedIn.post('/api/chat/turns/:turnId/cancel', async (c) => {
    const turn = turns.get(c.var.account, c.req.param('turnId'))
    await turns.end(turn.chat, 'stopped')
    return c.json({ turnId: turn.id })
  })
}
