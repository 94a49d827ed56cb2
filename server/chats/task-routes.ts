import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { BackgroundTasks } from '../agent/background-tasks'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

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
