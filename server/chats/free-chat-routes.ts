import { decideInterrupt, isThanks } from '@/engine/free-chat/interrupt-decision'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { pickedModel } from '../model/model-list'
import { keepGiven } from './message-images'

/** Free chat: the user writes on while a reply runs. */
export function registerFreeChat(core: ServerCore): void {
  const { signedIn, chats, turns, questions, media } = core
  signedIn.post('/api/chat/sessions/:id/free-chat/insert', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const body = await readBody(c)
    const given = keepGiven(chat, body, media)
    chat.freeChat = true
    chat.modelId = pickedModel(body)
    const isMereThanks = turns.of(chat) && !given.images && isThanks(given.content)
    const message = chats.changeNow(chat, () => {
      const inserted = chats.add(chat, { role: 'user', ...given, origin: 'free-chat-insert' })
      if (!isMereThanks) chat.unanswered.push(inserted.id)
      return inserted
    })
    turns.answerNext(account, chat)
    // Whoever writes on may not have seen the question yet: the reply would wait for good, and this with it.
    const question = turns.of(chat)?.question
    if (question?.deferrable && !isMereThanks) questions.resolve(question.id, { deferred: true })
    return c.json({ userMessageId: message.id })
  })

  signedIn.post('/api/chat/sessions/:id/free-chat/interrupt', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const text = requiredText(await readBody(c), 'content')
    const turn = turns.of(chat)
    const interrupt = decideInterrupt(chat.messages, turn?.reply, text)
    const interrupted = turn !== undefined && interrupt.action === 'interrupt'
    // Who says "stop" wants the reply no more; for any other message, it has yet to be written.
    if (interrupted && interrupt.source === 'strong-signal') await turn.end('stopped')
    else if (interrupted) await turns.makeWay(turn)
    return c.json({ interrupt, interrupted })
  })
}
