import type { Context } from 'hono'
import { isFork } from '@/foundation/records/chat-interactions'
import type { Account } from '../account/accounts'
import { isPrivateTool } from '../agent/agent-tool'
import { bearerToken } from '../core/access/bearer-token'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { MediaLinks } from '../media/media-links'
import { ShareStore } from './share-store'

/** Shared chats and their forks. */
export function registerShares(core: ServerCore): void {
  const { accounts, instructions, open, signedIn, toolRules } = core
  toolRules.push(
    (toolName, chat) => !isPrivateTool(toolName) || toolName === 'vault.write' || !isFork(chat),
  )
  instructions.push((chat) =>
    isFork(chat)
      ? 'Others have written the beginning of this chat. To look something up in notes or other chats, to change notes or put them back, to write mini programs, to remember and to remind, the user needs a new chat.'
      : undefined,
  )
  const shares = new ShareStore(core)
  const links = new MediaLinks(core)

  /** Whoever has the link may read, signed in or not. */
  const readerOf = (c: Context): Account | undefined => {
    const token = bearerToken(c)
    return token ? accounts.authenticate(token).account : undefined
  }

  open.get('/api/shares/:token', (c) => {
    const reader = readerOf(c)
    const { accountId, title, allowFork, messages } = shares.get(c.req.param('token'))
    const isOwner = reader?.id === accountId
    return c.json({ title, isOwner, allowFork, canFork: allowFork && !isOwner, messages })
  })

  open.post('/api/shares/:token/media/resolve', async (c) => {
    const share = shares.get(c.req.param('token'))
    const ref = requiredText(await readBody(c), 'ref')
    const images = share.messages.flatMap(({ images, toolExecutions }) => [
      ...(images ?? []),
      ...(toolExecutions ?? []).flatMap((execution) => execution.images ?? []),
    ])
    if (!images.some((image) => image.ref === ref)) {
      throw new ApiError(404, 'This share has no such image', 'MEDIA_NOT_FOUND')
    }
    return c.json(links.make(c, share.accountId, ref))
  })

  signedIn.post('/api/shares/:token/fork', async (c) => {
    const { account } = c.var
    const share = shares.get(c.req.param('token'))
    if ((await readBody(c)).target !== 'cloud') throw new ApiError(400, '"target" must be "cloud"')
    if (!share.allowFork || share.accountId === account.id) {
      throw new ApiError(403, 'This conversation cannot be continued', 'SHARE_FORK_FORBIDDEN')
    }
    return c.json({ sessionId: shares.fork(share, account).id })
  })
}
