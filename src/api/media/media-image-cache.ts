import type { DBSchema, IDBPObjectStore } from 'idb'
import { openDatabase } from '@/platform/open-database'
import { forgetAllMediaUrls } from './media-url-cache'

const MEDIA_CACHE_MAX_ROWS = 64
const MEDIA_CACHE_MAX_BYTES = 48 * 1024 * 1024

interface CachedImageRecord {
  /** A media ref, or the cache key of an avatar. */
  ref: string
  mimeType: string
  size: number
  blob: Blob
  /** When it was stored or last read. */
  cachedAt: number
}

interface MediaCacheSchema extends DBSchema {
  images: { key: string; value: CachedImageRecord }
}

type Mode = 'readonly' | 'readwrite'
type ImageStore<M extends Mode> = IDBPObjectStore<MediaCacheSchema, ['images'], 'images', M>

/** Everything that `work` does happens in one transaction; it may wait for nothing else. */
async function inImageStore<M extends Mode, Result>(
  mode: M,
  work: (images: ImageStore<M>) => Promise<Result>,
): Promise<Result> {
  const database = await openDatabase<MediaCacheSchema>('orbel-media-cache', {
    upgrade: (created) => created.createObjectStore('images', { keyPath: 'ref' }),
  })
  try {
    const transaction = database.transaction('images', mode)
    const [result] = await Promise.all([work(transaction.store), transaction.done])
    return result
  } finally {
    database.close()
  }
}

/** An object URL keeps its picture in memory, so each picture gets one, however often it is shown. */
const objectUrls = new Map<string, string>()

/** Keeps a picture for showing it offline, in the place of those not seen for longest. */
export async function storeCachedImage(ref: string, blob: Blob, mimeType: string): Promise<void> {
  await inImageStore('readwrite', async (images) => {
    const others = (await images.getAll()).filter((image) => image.ref !== ref)
    const evicted = imagesToEvict(others, blob.size)
    await Promise.all([
      ...evicted.map((image) => images.delete(image.ref)),
      images.put({ ref, mimeType, size: blob.size, blob, cachedAt: Date.now() }),
    ])
  })
  objectUrls.delete(ref)
}

function imagesToEvict(images: CachedImageRecord[], addedBytes: number): CachedImageRecord[] {
  const oldestFirst = [...images].sort((a, b) => a.cachedAt - b.cachedAt)
  let bytes = oldestFirst.reduce((sum, image) => sum + image.size, addedBytes)
  let count = oldestFirst.length + 1
  const evicted = []
  for (const image of oldestFirst) {
    if (count <= MEDIA_CACHE_MAX_ROWS && bytes <= MEDIA_CACHE_MAX_BYTES) break
    evicted.push(image)
    bytes -= image.size
    count--
  }
  return evicted
}

/** An object URL of the kept picture; of its newest revision where none is named, as without a connection. */
export async function readCachedImage(ref: string): Promise<string | null> {
  const image = await inImageStore('readonly', async (images) => {
    const revisions = await images.getAllKeys(IDBKeyRange.bound(`${ref}@`, `${ref}@\uffff`))
    return images.get(revisions.at(-1) ?? ref)
  })
  if (!image) return null
  markAsSeen(image.ref).catch(() => {})
  const url = objectUrls.get(ref) ?? URL.createObjectURL(image.blob)
  objectUrls.set(ref, url)
  return url
}

/** Gives back an object URL that nobody shows any more; the next reader gets a new one. */
export function releaseCachedImage(ref: string, url: string): void {
  if (objectUrls.get(ref) === url) objectUrls.delete(ref)
  URL.revokeObjectURL(url)
}

function markAsSeen(ref: string): Promise<void> {
  return inImageStore('readwrite', async (images) => {
    const image = await images.get(ref)
    if (image) await images.put({ ...image, cachedAt: Date.now() })
  })
}

export async function hasCachedImage(ref: string): Promise<boolean> {
  return (await inImageStore('readonly', (images) => images.count(ref))) > 0
}

export async function getMediaImageCacheStats(): Promise<{ count: number; totalBytes: number }> {
  const images = await inImageStore('readonly', (store) => store.getAll())
  return {
    count: images.length,
    totalBytes: images.reduce((sum, image) => sum + image.size, 0),
  }
}

export async function clearMediaImageCache(): Promise<void> {
  forgetAllMediaUrls()
  await inImageStore('readwrite', (images) => images.clear())
  objectUrls.clear()
}

/** Whether a Cache-Control text forbids keeping the answer. */
export function cacheControlForbidsStore(cacheControl: string | null | undefined): boolean {
  return /no-store|no-cache|(?:^|[,;\s])max-age\s*=\s*0(?:$|[,;\s])/i.test(cacheControl ?? '')
}
