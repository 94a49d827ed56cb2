import { sentImageKey, sentImagePath } from './mirror-paths'

/** What the user sent to a computer shows at once, without a way over the server. */

interface ImageStore {
  readFileText(path: string): Promise<string>
  writeFileText(path: string, text: string): Promise<void>
}

const shown = new Map<string, string>()
let store: ImageStore | null = null

export function setSentImageStore(files: ImageStore): void {
  store = files
}

const dataUrl = (mimeType: string, base64: string) => `data:${mimeType};base64,${base64}`

export function rememberSentImage(ref: string, mimeType: string, base64: string): void {
  const key = sentImageKey(ref)
  if (!key || !base64) return
  const type = mimeType || 'image/jpeg'
  shown.set(key, dataUrl(type, base64))
  // Without it the image comes from the server the next time.
  store?.writeFileText(sentImagePath(key), `${type}\n${base64}`).catch(() => undefined)
}

export const cachedSentImage = (ref: string): string | undefined =>
  shown.get(sentImageKey(ref) ?? '')

export async function loadSentImage(ref: string): Promise<string | null> {
  const key = sentImageKey(ref)
  const known = cachedSentImage(ref)
  if (known || !key || !store) return known ?? null
  const text = await store.readFileText(sentImagePath(key)).catch(() => '')
  const [, mimeType, base64] = /^([^\n]+)\n([\s\S]+)$/.exec(text) ?? []
  if (!mimeType || !base64) return null
  const url = dataUrl(mimeType, base64)
  shown.set(key, url)
  return url
}
