import { streamSSE } from 'hono/streaming'
import { titleInAnswer } from '@/engine/reply/plain-line'
import { cutText } from '@/foundation/values/cut-text'
import { nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import type { BackgroundTasks } from '../agent/background-tasks'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { collectCompletion } from '../model/collected-completion'
import { pickedModel } from '../model/model-list'
import { keepGiven } from './message-images'
import type { Chat, StoredMessage } from './record'

const KEEP_ALIVE_MS = 15_000

/** Sending a message, following its reply, stopping it. */
export function registerTurns(core: ServerCore): void {
  const { signedIn, chats, turns, media } = core

  signedIn.post('/api/chat/sessions/:id/turns', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const body = await readBody(c)
    const rewindTo = nonEmptyTrimmed(body.rewindFromMessageId)
    const running = turns.of(chat)
    if (running && !rewindTo) {
      if (chat.freeChat) {
        throw new ApiError(409, 'A reply is running; insert the message', 'USE_FREE_CHAT_INSERT')
      }
      throw new ApiError(429, 'A reply is running in this chat', 'TURN_CONCURRENT_LIMIT')
    }
    // An edit takes the place of the reply that runs.
    if (!running) turns.checkLimit(account)
    const given = keepGiven(chat, body, media)
    if (rewindTo) await endRepliesFor(core, chat, rewindTo)

    chat.modelId = pickedModel(body)
    const message = chats.changeNow(chat, () => {
      if (rewindTo) chats.rewind(chat, rewindTo)
      const added = chats.add(chat, { role: 'user', ...given })
      // Should the server end before the reply is stored, the next one answers it.
      chat.unanswered.push(added.id)
      return added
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
    // By now, the chat may be writing another reply: that one goes on.
    await turn.end('stopped')
    return c.json({ turnId: turn.id })
  })
}

/**
 * Ends what runs in a chat that is to lose this message and all after it. The message is looked for
 * again after each wait: the same edit may arrive twice, and must not stop the reply to itself.
 */
export async function endRepliesFor(
  { chats, turns }: Pick<ServerCore, 'chats' | 'turns'>,
  chat: Chat,
  messageId: string,
): Promise<void> {
  const find = () => {
    chats.placeOf(chat, messageId)
    return turns.of(chat)
  }
  for (let turn = find(); turn; turn = find()) await turn.end('stopped')
}

/** Pausing, ending and resuming the background tasks of a chat. */
export function registerTasks({ signedIn, chats }: ServerCore, tasks: BackgroundTasks): void {
  signedIn.post('/api/chat/sessions/:id/subagent-jobs/:jobId/control', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const action = requiredText(await readBody(c), 'action')
    return c.json(tasks.control(account, chat, c.req.param('jobId'), action))
  })

  signedIn.post('/api/chat/sessions/:id/subagent-jobs/:jobId/resume', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const note = nonEmptyTrimmed((await readBody(c)).note)
    return c.json(tasks.resume(account, chat, c.req.param('jobId'), note))
  })
}

const UNNAMED = ['', 'New Chat', 'New chat', '新对话', '新会话']
const MAX_LETTERS = 48
const PROMPT =
  "Summarize the user's intent into a short and concise chat title. Output ONLY the title, no quotes or prefix."

/** Names a new chat after its first message: at once, and better when the model has thought. */
async function nameChat(core: ServerCore, chat: Chat, message: StoredMessage): Promise<void> {
  const { chats, model } = core
  if (!UNNAMED.includes(chat.title.trim())) return
  const text = message.content || message.images?.[0]?.fileName || 'Image'
  const first = cutText(text, MAX_LETTERS).trim()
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
    chat.title = cutText(title, MAX_LETTERS)
    chats.save(chat)
    chats.announce({ chat, reason: 'renamed' })
  } catch {
    // The first words of the message serve as well.
  }
}
