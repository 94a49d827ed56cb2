import { isRecord } from '@/foundation/values/json-values'

export const TOO_MANY_IMAGES = 'TOO_MANY_IMAGES'

const DEFAULT_MAX_IMAGES = 4
const HIGHEST_MAX_IMAGES = 20

function validLimit(value: unknown): number | null {
  return Number.isInteger(value) && Number(value) >= 1 && Number(value) <= HIGHEST_MAX_IMAGES
    ? Number(value)
    : null
}

/** How many images one message may carry. */
export function resolveChatMaxImages(
  globalSettings: Record<string, unknown> | null | undefined,
): number {
  return validLimit(globalSettings?.chatMaxImages) ?? DEFAULT_MAX_IMAGES
}

/** Takes as many of the newly picked images as still fit beside the attached ones. */
export function splitImagesByLimit<Image>(
  images: Image[],
  attachedCount: number,
  maxImages: number,
): { accepted: Image[]; dropped: number } {
  const accepted = images.slice(0, Math.max(0, maxImages - attachedCount))
  return { accepted, dropped: images.length - accepted.length }
}

/** Recognises the server's refusal of a message with too many images, with its limit if it tells. */
export function parseTooManyImagesError(error: unknown): { maxImages: number | null } | null {
  if (!isRecord(error)) return null
  if (error.code === TOO_MANY_IMAGES) return { maxImages: validLimit(error.maxImages) }
  if (!(error instanceof Error)) return null
  const told = error.message.match(/at most (\d+) images per (?:turn|message)/i)
  if (told) return { maxImages: validLimit(Number(told[1])) }
  const refused = ['too many images in this message', TOO_MANY_IMAGES]
  return refused.some((text) => error.message.includes(text)) ? { maxImages: null } : null
}
