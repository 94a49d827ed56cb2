import { resolveAvatarPreset } from './avatar-presets'
import jun from './portraits/jun.svg'
import kai from './portraits/kai.svg'
import mira from './portraits/mira.svg'
import nova from './portraits/nova.svg'
import reed from './portraits/reed.svg'
import sola from './portraits/sola.svg'

const PICTURES: Record<string, string> = { jun, kai, mira, nova, reed, sola }

/** The portrait that the app brings; null for the butler and for figures. */
export function portraitImageUrl(avatarId: string): string | null {
  return PICTURES[resolveAvatarPreset(avatarId).id] ?? null
}
