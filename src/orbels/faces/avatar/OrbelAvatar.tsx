import { type AvatarState, createEmptyAvatarState } from '@/api/media/avatar-state'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { resolveCloudOrbelAvatarDisplay } from '@/api/orbels/orbel-avatar-display'
import { useAvatarUrl } from '@/client/use-avatar-url'
import { type FigurePresence, RESTING_PRESENCE } from '../figure/figure-mood'
import { isFigureId } from '../figure/figure-parts'
import { resolveAvatarPreset } from './avatar-presets'
import { OrbelAvatarMark } from './OrbelAvatarMark'

/** What the avatar of an orbel is made of: an orbel's record, or as much of one as is known. */
export type OrbelAvatarSource = Pick<CloudOrbelRecord, 'avatarId'> &
  Partial<Pick<CloudOrbelRecord, 'avatar' | 'display' | 'memoryActivity'>>

interface OrbelAvatarProps {
  orbel: OrbelAvatarSource
  /** The portrait in the server's catalog, for a record that names none. */
  catalogImageUrl?: string | null
  size?: number
  className?: string
  title?: string
  presence?: FigurePresence
}

/** The avatar of an orbel; a figure shows by its face what the orbel is doing. */
export function OrbelAvatar({ orbel, catalogImageUrl, presence, ...look }: OrbelAvatarProps) {
  const display = resolveCloudOrbelAvatarDisplay(orbel, catalogImageUrl)
  const preset = resolveAvatarPreset(display.avatarId)
  const uploadedUrl = useAvatarUrl(display.ref ? uploadedPicture(orbel, display.ref) : null)
  // A figure needs no picture, and the catalog may hold one for its id all the same.
  const builtinUrl = isFigureId(preset.id) ? null : display.builtinImageUrl

  const shown = presence ?? (orbel.memoryActivity ? RESTING_PRESENCE : undefined)
  return (
    <OrbelAvatarMark
      avatar={preset}
      remoteImageUrl={display.ref ? uploadedUrl : builtinUrl}
      figureState={shown?.state}
      figureScene={shown?.scene}
      {...look}
    />
  )
}

const uploadedPicture = ({ avatar }: OrbelAvatarSource, ref: string): AvatarState => ({
  ...(avatar ?? { ...createEmptyAvatarState(), officialRef: ref }),
  ref,
})
