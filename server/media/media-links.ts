import { createHmac, timingSafeEqual } from 'node:crypto'
import type { Context } from 'hono'
import type { ServerCore } from '../core/server-core'
import type { MediaFile } from '../core/state/media-store'
import { ownKey } from '../core/state/own-key'

const LIFETIME_MS = 60 * 60 * 1000

export const MEDIA_PATH = '/api/media'

/** Links that show one file to whoever has them, for an hour. */
export class MediaLinks {
  private readonly key: Buffer

  constructor(private readonly core: Pick<ServerCore, 'state' | 'media'>) {
    this.key = ownKey(core.state, 'media-key')
  }

  make(c: Context, accountId: string, ref: string) {
    const expiresAt = new Date(Date.now() + LIFETIME_MS).toISOString()
    const query = new URLSearchParams({ account: accountId, ref, until: expiresAt })
    query.set('signature', this.sign(accountId, ref, expiresAt))
    return { url: new URL(`${MEDIA_PATH}?${query}`, c.req.url).href, expiresAt }
  }

  /** The file of a link that is genuine and still valid. */
  open(query: Record<string, string>): MediaFile | undefined {
    const { account = '', ref = '', until = '', signature = '' } = query
    const [expected, given] = [Buffer.from(this.sign(account, ref, until)), Buffer.from(signature)]
    const isGenuine = expected.length === given.length && timingSafeEqual(expected, given)
    if (!isGenuine || until < new Date().toISOString()) return undefined
    return this.core.media.find(account, ref)
  }

  private sign(...parts: string[]): string {
    return createHmac('sha256', this.key).update(JSON.stringify(parts)).digest('hex')
  }
}
