import type { Context } from 'hono'
import type { MediaFile } from '../core/media-store'

/** Sends a file, or the part of it that a player asks for. */
export function fileAnswer(c: Context, { bytes, mimeType }: MediaFile, cacheControl: string) {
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
