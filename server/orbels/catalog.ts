import type { CloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { BUILTIN_PORTRAITS } from '@/orbels/faces/avatar/avatar-presets'
import { isFigureId } from '@/orbels/faces/figure/figure-parts'
import { SOUL_TEMPLATES, STYLE_DIMENSIONS } from '@/orbels/persona'
import { CATALOG_SKILLS } from './skills'

export const MAX_ORBELS = 20

const HERE = { supported: true }
const NOT_HERE = { supported: false, note: { en: 'Not on this server', zh: '本服务器暂不提供' } }

/** What a new orbel can be made of. */
export const CATALOG: CloudOrbelCatalog = {
  // The app brings the pictures itself.
  avatars: BUILTIN_PORTRAITS.map((preset) => ({ ...preset, imageUrl: null, cardUrl: null })),
  soulTemplates: SOUL_TEMPLATES,
  styleDimensions: STYLE_DIMENSIONS,
  skills: CATALOG_SKILLS,
  soulHint: {
    en: 'Who is this Orbel, what matters to it, and what does it never do?',
    zh: '它是谁，看重什么，又绝不会做什么？',
  },
  capabilities: {
    timers: HERE,
    nap: HERE,
    dreaming: HERE,
    clones: NOT_HERE,
    customAvatarUpload: HERE,
    memoryBrowse: HERE,
    memoryWrite: HERE,
    cloudButler: { supported: true, modelSelection: true },
  },
  limits: { maxActiveUserOrbels: MAX_ORBELS, cloudButlerDailyTurnLimit: 0 },
}

export const isAvatarId = (id: string) =>
  isFigureId(id) || CATALOG.avatars.some((avatar) => avatar.id === id)
