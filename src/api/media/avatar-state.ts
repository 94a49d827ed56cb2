import { isRecord, nonEmptyTrimmed, oneOf, wholeCount } from '@/foundation/values/json-values'

/** An uploaded picture of the user or of an orbel. */
export interface AvatarState {
  /** Pending: the newest upload waits for its review. */
  status: 'pending' | 'none'
  /** Rises with each upload. */
  generation: number
  ref: string | null
  officialRef: string | null
  pendingRef: string | null
  mimeType: string | null
  fileName: string | null
}

/** How often a pending avatar is looked up again. */
export const AVATAR_PENDING_POLL_MS = 15_000

export function normalizeAvatarState(value: unknown): AvatarState | null {
  if (!isRecord(value)) return null
  const status = oneOf(value.status, ['pending', 'none'])
  if (!status) return null
  return {
    status,
    generation: wholeCount(value.generation) ?? 0,
    ref: nonEmptyTrimmed(value.ref) ?? null,
    officialRef: nonEmptyTrimmed(value.officialRef) ?? null,
    pendingRef: nonEmptyTrimmed(value.pendingRef) ?? null,
    mimeType: nonEmptyTrimmed(value.mimeType) ?? null,
    fileName: nonEmptyTrimmed(value.fileName) ?? null,
  }
}

export function createEmptyAvatarState(): AvatarState {
  return {
    status: 'none',
    generation: 0,
    ref: null,
    officialRef: null,
    pendingRef: null,
    mimeType: null,
    fileName: null,
  }
}

/** Names the picture itself: a new upload and the end of a review change it. */
export function avatarCacheKey(avatar: AvatarState | null | undefined): string | null {
  return avatar?.ref ? `${avatar.ref}@${avatar.generation}:${avatar.status}` : null
}

export function isAvatarPending(avatar: AvatarState | null | undefined): boolean {
  return avatar?.status === 'pending'
}

/** Whether another picture has to be shown, or its review has moved on. */
export function avatarStateChanged(
  before: AvatarState | null | undefined,
  after: AvatarState | null | undefined,
): boolean {
  if (!before || !after) return Boolean(before) !== Boolean(after)
  const watched = ['status', 'generation', 'ref', 'officialRef', 'pendingRef'] as const
  return watched.some((member) => before[member] !== after[member])
}

const ERROR_MESSAGE_KEYS = {
  INVALID_MIME: 'avatar.error.invalid_type',
  EMPTY_FILE: 'avatar.error.empty',
  FILE_TOO_LARGE: 'avatar.error.too_large',
  FILE_REQUIRED: 'avatar.error.required',
  PRIVATE_STORE_DISABLED: 'avatar.error.store_disabled',
} as const

/** The text that tells the user why an upload was refused. */
export function avatarErrorMessageKey(code: string | undefined) {
  const known = oneOf(code, Object.keys(ERROR_MESSAGE_KEYS) as (keyof typeof ERROR_MESSAGE_KEYS)[])
  return known ? ERROR_MESSAGE_KEYS[known] : 'avatar.error.failed'
}
