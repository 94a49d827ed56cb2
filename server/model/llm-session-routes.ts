import { randomUUID } from 'node:crypto'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

interface LlmSession {
  id: string
  kind: string
  title?: string
  status: string
  deviceId: string
  createdAt: string
}

/** A local chat registers here once, so that its calls of the model can be told apart. */
export function registerLlmSessions({ signedIn, state, chats }: ServerCore): void {
  const sessionsOf = (accountId: string) =>
    state.record<Record<string, LlmSession>>(`${accountId}/llm-sessions`, () => ({}))

  signedIn.post('/api/client/llm-sessions', async (c) => {
    const { kind, title } = await readBody(c)
    const session: LlmSession = {
      id: randomUUID(),
      kind: nonEmptyTrimmed(kind) ?? 'chat',
      title: nonEmptyTrimmed(title),
      status: 'active',
      deviceId: c.var.login.deviceId,
      createdAt: new Date().toISOString(),
    }
    const sessions = sessionsOf(c.var.account.id)
    sessions.value[session.id] = session
    sessions.save()
    return c.json(session)
  })

  signedIn.patch('/api/client/llm-sessions/:id', async (c) => {
    const sessions = sessionsOf(c.var.account.id)
    const id = c.req.param('id')
    // Any id may be asked for: "__proto__" would name what all objects have in common.
    const session = Object.hasOwn(sessions.value, id) ? sessions.value[id] : undefined
    const { title, status } = await readBody(c)
    if (!session) {
      // Devices rename a cloud chat, too, under the id of its model calls, which is its own.
      const chat = chats.get(c.var.account.id, id)
      chat.title = nonEmptyTrimmed(title) ?? chat.title
      chats.save(chat)
      return c.json({ id, title: chat.title })
    }
    session.title = nonEmptyTrimmed(title) ?? session.title
    session.status = nonEmptyTrimmed(status) ?? session.status
    sessions.save()
    return c.json(session)
  })
}
