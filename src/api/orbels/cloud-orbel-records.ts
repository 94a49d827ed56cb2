import {
  asBoolean,
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  nonEmptyTrimmed,
  oneOf,
  wholeCount,
} from '@/foundation/values/json-values'
import { type AvatarState, normalizeAvatarState } from '../media/avatar-state'
import {
  type CloudOrbelAvatarDisplay,
  DEFAULT_AVATAR_ID,
  normalizeOrbelAvatarDisplay,
} from './orbel-avatar-display'

export const CLOUD_BUTLER_BUILTIN_KEY = 'cloud_butler'

/** Places an orbel between the two poles of a style dimension: 0 is left, 50 balanced, 100 right. */
export interface StyleTrait {
  dimensionId: string
  value: number
}

/** One of the user's agents on the server. */
export interface CloudOrbelRecord {
  id: string
  name: string
  host: 'cloud'
  /** Every account has one butler, its default orbel. */
  kind: 'butler' | 'user'
  status: 'active' | 'archived'
  shortId?: string | null
  avatarId: string
  avatar: AvatarState | null
  display?: CloudOrbelAvatarDisplay
  skillIds: string[]
  styleTraits: StyleTrait[]
  soulTemplateId?: string
  /** The chat in which the user talks with it; may be empty once archived. */
  homeSessionId: string
  dreamingEnabled: boolean
  dreamingWindowStart?: string
  dreamingWindowEnd?: string
  timersEnabled: boolean
  cloneSeq: number
  builtinKey: string | null
  /** False: the user may not choose the model. */
  modelSelection: boolean
  /** What its memory is being merged by. */
  memoryActivity: 'nap' | 'dreaming' | null
  /** Whether it reads what other orbels noted about the user. */
  peerSharingMode?: 'own' | 'shared'
  /** Whether other orbels may read what it noted. */
  contributeShared?: boolean
  createdAt: string
  updatedAt: string
}

/** The record, or why there is none in the value. */
export function normalizeCloudOrbelRecord(value: unknown): CloudOrbelRecord | string {
  if (!isRecord(value)) return 'not an object'
  const id = nonEmptyTrimmed(value.id)
  const name = nonEmptyTrimmed(value.name)
  const homeSessionId = nonEmptyTrimmed(value.homeSessionId)
  const status = value.status === 'archived' ? 'archived' : 'active'
  if (!id) return 'missing id'
  if (!name) return 'missing name'
  if (!homeSessionId && status === 'active') return 'missing homeSessionId'

  const avatarId = nonEmptyTrimmed(value.avatarId)?.toLowerCase() ?? DEFAULT_AVATAR_ID
  const avatar = normalizeAvatarState(value.avatar)
  const createdAt = asText(value.createdAt) || new Date().toISOString()
  return {
    id,
    name,
    host: 'cloud',
    kind: value.kind === 'butler' ? 'butler' : 'user',
    status,
    shortId: value.shortId === null ? null : nonEmptyTrimmed(value.shortId),
    avatarId,
    avatar,
    display: normalizeOrbelAvatarDisplay(value.display, avatarId, avatar),
    skillIds: asList(value.skillIds).flatMap((skillId) => nonEmptyTrimmed(skillId) ?? []),
    styleTraits: asList(value.styleTraits).flatMap(readStyleTrait),
    soulTemplateId: nonEmptyTrimmed(value.soulTemplateId),
    homeSessionId: homeSessionId ?? '',
    dreamingEnabled: value.dreamingEnabled !== false,
    dreamingWindowStart: nonEmptyTrimmed(value.dreamingWindowStart),
    dreamingWindowEnd: nonEmptyTrimmed(value.dreamingWindowEnd),
    timersEnabled: Boolean(value.timersEnabled),
    cloneSeq: wholeCount(value.cloneSeq) ?? 0,
    builtinKey: nonEmptyTrimmed(value.builtinKey) ?? null,
    modelSelection: asBoolean(value.modelSelection) ?? true,
    memoryActivity: oneOf(value.memoryActivity, ['nap', 'dreaming']) ?? null,
    peerSharingMode: oneOf(value.peerSharingMode, ['own', 'shared']),
    contributeShared: asBoolean(value.contributeShared),
    createdAt,
    updatedAt: asText(value.updatedAt) || createdAt,
  }
}

function readStyleTrait(value: unknown): StyleTrait[] {
  const trait = asPlainObject(value)
  const dimensionId = asText(trait?.dimensionId)
  return dimensionId === undefined ? [] : [{ dimensionId, value: finiteNumber(trait?.value) ?? 50 }]
}

export function isCloudButlerSummary(
  orbel: Pick<CloudOrbelRecord, 'kind' | 'builtinKey'> | null | undefined,
): boolean {
  return orbel?.kind === 'butler' || orbel?.builtinKey === CLOUD_BUTLER_BUILTIN_KEY
}

/** The chat's own word counts before that of its orbel. */
export function allowsChatModelSelection(
  session: { modelSelection?: boolean } | null | undefined,
  orbel: { modelSelection?: boolean } | null | undefined,
): boolean {
  return session?.modelSelection ?? orbel?.modelSelection !== false
}
