import { isRecord, nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import type { AvatarState } from '../media/avatar-state'

export const DEFAULT_AVATAR_ID = 'nova'

/** What stands for an orbel: a picture of the user's, or one that the system draws or brings. */
export interface CloudOrbelAvatarDisplay {
  mode: 'custom' | 'builtin'
  avatarId: string
  /** The user's picture. */
  ref: string | null
  builtinImageUrl?: string | null
}

export function normalizeOrbelAvatarDisplay(
  value: unknown,
  avatarId: string,
  avatar: AvatarState | null,
): CloudOrbelAvatarDisplay | undefined {
  if (!isRecord(value)) {
    return avatar?.ref
      ? { mode: 'custom', avatarId, ref: avatar.ref, builtinImageUrl: null }
      : undefined
  }
  const uploadedRef = value.ref === null ? null : (avatar?.ref ?? null)
  const ref = nonEmptyTrimmed(value.ref) ?? uploadedRef
  return {
    mode: oneOf(value.mode, ['custom']) ?? (ref ? 'custom' : 'builtin'),
    avatarId: nonEmptyTrimmed(value.avatarId) ?? avatarId,
    ref,
    builtinImageUrl: value.builtinImageUrl === null ? null : nonEmptyTrimmed(value.builtinImageUrl),
  }
}

/** The display decides; the uploaded picture speaks for a record that has none. */
export function resolveCloudOrbelAvatarDisplay(
  orbel: {
    avatarId?: string
    avatar?: AvatarState | null
    display?: CloudOrbelAvatarDisplay
  },
  fallbackImageUrl?: string | null,
): CloudOrbelAvatarDisplay {
  const { display, avatar } = orbel
  const ref = (display ?? avatar)?.ref?.trim() || null
  return {
    mode: ref || display?.mode === 'custom' ? 'custom' : 'builtin',
    avatarId: (display?.avatarId || orbel.avatarId)?.trim() || DEFAULT_AVATAR_ID,
    ref,
    builtinImageUrl: display?.builtinImageUrl?.trim() || fallbackImageUrl?.trim() || null,
  }
}
