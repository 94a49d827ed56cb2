import type { Context } from 'hono'
import { type AvatarState, createEmptyAvatarState } from '@/api/media/avatar-state'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { MediaFile } from '../core/state/media-store'
import { MEDIA_PATH, MediaLinks } from './media-links'
import { replacePicture } from './pictures'

/** Agents may write a file of their workspace anew under its old ref; all other files stay as they are. */
const mayChange = (ref: string) => ref.includes('/artifacts/')

/** The user's avatar, and links to files that refs name. */
export function registerMedia(core: ServerCore): void {
  const { accounts, media, open, signedIn, state } = core
  const links = new MediaLinks(core)

  const avatarOf = ({ id }: Account) =>
    state.record<{ avatar: AvatarState }>(`${id}/avatar`, () => ({
      avatar: createEmptyAvatarState(),
    }))

  accounts.addFact('avatar', (account) => avatarOf(account).value.avatar)

  signedIn.get('/api/client/avatar', (c) => c.json(avatarOf(c.var.account).value.avatar))

  signedIn.post('/api/client/avatar', async (c) => {
    const record = avatarOf(c.var.account)
    record.value.avatar = await replacePicture(c, media, c.var.account.id, record.value.avatar)
    record.save()
    return c.json(record.value.avatar)
  })

  signedIn.get('/api/client/media/resolve', (c) => {
    const { id } = c.var.account
    const ref = c.req.query('ref') ?? ''
    if (!media.find(id, ref)) throw new ApiError(404, 'There is no such file', 'MEDIA_NOT_FOUND')
    return c.json({ ...links.make(c, id, ref), cacheable: !mayChange(ref) })
  })

  open.get(MEDIA_PATH, (c) => {
    const file = links.open(c.req.query())
    if (!file) throw new ApiError(404, 'This link is not valid any more')
    const lasting = 'private, max-age=31536000, immutable'
    return fileAnswer(c, file, mayChange(c.req.query('ref') ?? '') ? 'no-store' : lasting)
  })
}

/** Sends a file, or the part of it that a player asks for. */
function fileAnswer(c: Context, { bytes, mimeType }: MediaFile, cacheControl: string) {
  const headers = {
    'Content-Type': mimeType,
    'Cache-Control': cacheControl,
    'Accept-Ranges': 'bytes',
    // Files come from users and agents: opened by themselves they must not act as this site.
    'Content-Security-Policy': 'sandbox',
    'X-Content-Type-Options': 'nosniff',
  }
  const range = readRange(c.req.header('range'), bytes.length)
  if (!range) return c.body(bytes, 200, headers)
  const { start, end } = range
  const place = { 'Content-Range': `bytes ${start}-${end}/${bytes.length}` }
  return c.body(bytes.slice(start, end + 1), 206, { ...headers, ...place })
}

/** "bytes=100-", "bytes=100-199" or "bytes=-100"; anything else gets the whole file. */
function readRange(header: string | undefined, size: number) {
  const [, from = '', to = ''] = header?.match(/^bytes=(\d*)-(\d*)$/) ?? []
  if (!from && !to) return undefined
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1
  return start <= end ? { start, end } : undefined
}
