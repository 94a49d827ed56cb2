import { resolveAvatarPreset } from '@/orbels/faces/avatar/avatar-presets'
import jun from '@/orbels/faces/avatar/portraits/jun.svg'
import kai from '@/orbels/faces/avatar/portraits/kai.svg'
import mira from '@/orbels/faces/avatar/portraits/mira.svg'
import nova from '@/orbels/faces/avatar/portraits/nova.svg'
import reed from '@/orbels/faces/avatar/portraits/reed.svg'
import sola from '@/orbels/faces/avatar/portraits/sola.svg'

const PICTURES: Record<string, string> = { jun, kai, mira, nova, reed, sola }

/** The portrait that the app brings; null for the butler and for figures. */
export function portraitImageUrl(avatarId: string): string | null {
  return PICTURES[resolveAvatarPreset(avatarId).id] ?? null
}
