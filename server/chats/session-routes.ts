import { applySessionChatPrefs } from '@/foundation/records/session-chat-prefs'
import { asBoolean, nonEmptyTrimmed, wholeCount } from '@/foundation/values/json-values'
import type { BackgroundTasks } from '../agent/background-tasks'
import { listingPage } from '../core/pages/listing-page'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import {
  type ChatActivity,
  changesSince,
  detailOf,
  pageBefore,
  statusOf,
  summaryOf,
} from './answers'
import type { Chat } from './record'
import { endRepliesFor } from './turn-routes'

/** Chats as records: list, transcript, preferences, read marks, deletion. */
export function registerSessions(core: ServerCore, tasks: BackgroundTasks): void {
  const { signedIn, chats, turns } = core
  const activityOf = (chat: Chat): ChatActivity => ({
    turn: turns.of(chat),
    jobs: tasks.activityOf(chat),
    lanes: lanesOf(chat),
  })
  /** An orbel's own chat tells of the messengers and boards at which it is busy. */
  const lanesOf = ({ accountId, orbelId, unlisted }: Chat) =>
    orbelId && !unlisted
      ? chats.all(accountId).flatMap((other) => {
          const { lane: kind } = other
          if (!kind || other.orbelId !== orbelId || !turns.of(other)) return []
          // In a messenger there is one chat with the owner, which its name says already.
          return [{ kind, ...(kind === 'paperclip' && { title: other.title }) }]
        })
      : []

  signedIn.get('/api/chat/sessions', (c) => {
    const status = c.req.query('status') ?? 'active'
    const listed = chats.listed(c.var.account.id, status)
    const { shown, totalPages } = listingPage(c, listed, { usualSize: 50, maxSize: 200 })
    return c.json({ sessions: shown.map(summaryOf), totalPages })
  })

  signedIn.post('/api/chat/sessions', async (c) => {
    const title = nonEmptyTrimmed((await readBody(c)).title) ?? 'New Chat'
    return c.json(summaryOf(chats.createNow(c.var.account.id, { title: title.slice(0, 200) })))
  })

  signedIn.get('/api/chat/sessions/:id', (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    return c.json(detailOf(chat, activityOf(chat), Number(c.req.query('limit'))))
  })

  signedIn.get('/api/chat/sessions/:id/status', (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    return c.json(statusOf(chat, activityOf(chat)))
  })

  signedIn.get('/api/chat/sessions/:id/changes', (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const revision = Number(c.req.query('sinceRevision')) || 0
    const fromOrdinal = Number(c.req.query('fromOrdinal')) || 0
    return c.json(changesSince(chat, activityOf(chat), { revision, fromOrdinal }))
  })

  signedIn.get('/api/chat/sessions/:id/messages', (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const before = Number(c.req.query('before')) || chat.nextOrdinal
    return c.json(pageBefore(chat, before, Number(c.req.query('limit'))))
  })

  signedIn.patch('/api/chat/sessions/:id', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const patch = await readBody(c)
    const freeChat = asBoolean(patch.freeChat)
    if (freeChat !== undefined && freeChat !== Boolean(chat.freeChat)) {
      const cut = {
        at: new Date().toISOString(),
        freeChat,
        afterMessageId: chat.messages.at(-1)?.id,
      }
      chat.freeChatCuts = [...(chat.freeChatCuts ?? []), cut]
    }
    const { freeChatCuts: _, ...prefs } = patch
    applySessionChatPrefs(chat, prefs)
    chats.save(chat)
    return c.json(summaryOf(chat))
  })

  signedIn.delete('/api/chat/sessions/:id', (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    chats.remove(chat)
    return c.json({ id: chat.id })
  })

  signedIn.post('/api/chat/sessions/:id/read', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const last = chat.messages.at(-1)?.ordinal ?? 0
    const wanted = wholeCount((await readBody(c)).lastReadOrdinal) ?? last
    const isNew = wanted > chat.lastReadOrdinal
    chat.lastReadOrdinal = Math.min(last, Math.max(chat.lastReadOrdinal, wanted))
    chats.save(chat)
    if (isNew) chats.announce({ chat, reason: 'read' })
    return c.json(summaryOf(chat))
  })

  signedIn.post('/api/chat/sessions/:id/rewind', async (c) => {
    const chat = chats.get(c.var.account.id, c.req.param('id'))
    const messageId = requiredText(await readBody(c), 'userMessageId')
    await endRepliesFor(core, chat, messageId)
    const removedMessageCount = chats.rewind(chat, messageId)
    const detail = c.req.query('window') === 'none' ? {} : detailOf(chat, activityOf(chat))
    return c.json({ removedMessageCount, ...detail })
  })
}
