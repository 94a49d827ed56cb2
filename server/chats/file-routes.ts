import { asList, isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { tryNormalizeWorkspacePath } from '@/vault/workspace/workspace-paths'
import { localTime } from '../account/account-time'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

/** The files that a chat's agent delivered, and the user's comments on them. */
export function registerFiles({ signedIn, chats, workspace }: ServerCore): void {
  signedIn.get('/api/chat/sessions/:id/artifacts', (c) => {
    const { files } = chats.get(c.var.account.id, c.req.param('id'))
    return c.json({ enabled: true, artifacts: files, snapshots: [] })
  })

  signedIn.post('/api/chat/sessions/:id/packs/comments', async (c) => {
    const { account } = c.var
    const chat = chats.get(account.id, c.req.param('id'))
    const body = await readBody(c)
    const folder = tryNormalizeWorkspacePath(requiredText(body, 'pack'))
    if (!folder || !workspace.find(chat, `${folder}/_index.md`)) {
      throw new ApiError(404, 'There is no such pack in this chat')
    }
    const comments = asList(body.comments).filter(isRecord)
    const time = localTime(account).slice(0, 16).replace('T', ' ')
    const entries = comments.flatMap((comment) => {
      const text = nonEmptyTrimmed(comment.text)
      const file = nonEmptyTrimmed(comment.file)
      const heading = [time, account.username, file].filter(Boolean).join(' · ')
      return text ? `## ${heading}\n\n${text}\n` : []
    })
    if (entries.length === 0) throw new ApiError(400, 'There is no comment to save')
    const path = `${folder}/_comments.md`
    const appended = entries.join('\n')
    const earlier = workspace.read(chat, path)
    const text = earlier ? `${earlier}\n${appended}` : appended
    return c.json({ artifact: workspace.write(chat, path, text, 'user'), appended })
  })
}
