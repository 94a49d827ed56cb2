import { getMediaDisplayResolver, inlineImageDisplayUrl } from '@/api/media/media-resolver'
import type { MessageImage } from '@/foundation/records/chat-records'
import { lookupDisplayUrl } from './display-url-cache'

/** The URL for showing an image large; null when there is none. Never rejects. */
export async function resolveLightboxImageUrl(
  image: MessageImage,
  seedUrl: string | undefined,
  { bypassPeek = false } = {},
): Promise<string | null> {
  const known =
    seedUrl ||
    inlineImageDisplayUrl(image) ||
    (image.ref?.trim() && !bypassPeek && lookupDisplayUrl(image.ref))
  if (known) return known
  return getMediaDisplayResolver()
    .getDisplayUrl(image)
    .catch(() => null)
}
