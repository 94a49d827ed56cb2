import { ASK_USER_ERROR_CODES, summarizeAskAnswers } from '@/foundation/records/ask-user-questions'
import { effectiveInteractionStatus } from '@/foundation/records/chat-interactions'
import type { AskUserAnswer, ChatInteraction } from '@/foundation/records/chat-records'
import { REACTION_EMOJIS, toggleUserReaction } from '@/foundation/records/message-reactions'
import { asList, isRecord } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { Chat, StoredMessage } from './record'

const isText = (value: unknown): value is string => typeof value === 'string'

/** Only texts are kept: whatever else an answer holds might not even be written to the disk. */
function readAnswer(value: unknown): AskUserAnswer[] {
  if (!isRecord(value) || !isText(value.questionId) || !Array.isArray(value.selectedOptionIds)) {
    return []
  }
  const { questionId, selectedOptionIds, otherText } = value
  return [
    {
      questionId,
      selectedOptionIds: selectedOptionIds.filter(isText),
      ...(isText(otherText) && { otherText }),
    },
  ]
}

/** The open question of a chat, with the message that asked it. */
function openInteraction(chat: Chat, id: string): [StoredMessage, ChatInteraction] {
  for (const message of chat.messages) {
    const interaction = message.interactions?.find((candidate) => candidate.id === id)
    if (!interaction) continue
    const status = effectiveInteractionStatus(interaction)
    if (status === 'pending') return [message, interaction]
    if (status === 'expired') {
      throw new ApiError(410, 'This question has expired', ASK_USER_ERROR_CODES.EXPIRED)
    }
    const text = 'This question was already answered'
    throw new ApiError(409, text, ASK_USER_ERROR_CODES.ALREADY_RESOLVED)
  }
  throw new ApiError(404, 'There is no such question', ASK_USER_ERROR_CODES.NOT_FOUND)
}

/** Answers to the agent's questions, and reactions to messages. */
export function registerInteractions(core: ServerCore): void {
  const { signedIn, chats, turns, questions } = core

  function respond(account: Account, chat: Chat, id: string, body: Record<string, unknown>) {
    const [message, interaction] = openInteraction(chat, id)
    if (body.cancelled === true) {
      questions.keep(chat, message, { ...interaction, status: 'cancelled' })
      const mode = questions.resolve(id, { cancelled: true }) ? 'live' : 'deferred'
      return { ok: true, mode, status: 'cancelled' }
    }
    const answers = asList(body.answers).flatMap(readAnswer)
    if (interaction.kind !== 'ask' || answers.length === 0) {
      throw new ApiError(400, 'No answer was given', ASK_USER_ERROR_CODES.NO_ANSWERS)
    }
    const answered = {
      ...interaction,
      status: 'answered' as const,
      answers,
      answeredAt: new Date().toISOString(),
    }
    questions.keep(chat, message, answered)
    if (questions.resolve(id, { answers })) return { ok: true, mode: 'live', status: 'answered' }

    // The reply that asked went on without waiting: the answer is a message of its own.
    const lines = summarizeAskAnswers(interaction.questions, answers)
    const content = lines.map(({ prompt, choice }) => `${prompt}\n${choice}`).join('\n\n')
    const reply = chats.add(chat, { role: 'user', content, origin: 'ask-user-answer' })
    questions.keep(chat, message, { ...answered, answerMessageId: reply.id })
    chat.unanswered.push(reply.id)
    turns.answerNext(account, chat)
    return { ok: true, mode: 'deferred', status: 'answered', answerMessageId: reply.id }
  }

  signedIn.post('/api/chat/sessions/:id/interactions/:interactionId', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    return c.json(respond(account, chat, c.req.param('interactionId'), await readBody(c)))
  })

  signedIn.post('/api/chat/turns/:turnId/ask-user', async (c) => {
    const { account } = c.var
    const { chat, question } = turns.get(account, c.req.param('turnId'))
    const body = await readBody(c)
    const id = requiredText(body, 'requestId')
    // A hand-over belongs to its turn alone: nothing of it stays in the chat.
    if (question?.handoff && question.id === id) {
      const answers = asList(body.answers).flatMap(readAnswer)
      questions.resolve(id, body.cancelled === true ? { cancelled: true } : { answers })
      return c.json({ ok: true, mode: 'live', status: 'answered' })
    }
    return c.json(respond(account, chat, id, body))
  })

  signedIn.post('/api/chat/sessions/:id/ask-user/defer', (c) => {
    const question = turns.of(chats.get(c.var.account.id, c.req.param('id')))?.question
    const released = question !== undefined && questions.resolve(question.id, { deferred: true })
    return c.json({ released })
  })

  signedIn.post('/api/chat/sessions/:id/messages/:messageId/reactions', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const message = chat.messages.find(({ id }) => id === c.req.param('messageId'))
    if (!message) throw new ApiError(404, 'That message is not in this chat', 'MESSAGE_NOT_FOUND')
    const { emoji, on } = await readBody(c)
    const known = REACTION_EMOJIS.find((candidate) => candidate === emoji)
    if (!known) throw new ApiError(400, 'That is not one of the reactions')
    message.reactions = toggleUserReaction(message.reactions, known, on !== false)
    chats.changed(chat, message)
    return c.json({ reactions: message.reactions })
  })
}
