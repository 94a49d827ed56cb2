import type { CloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { SOUL_TEMPLATES } from '@/orbels/persona/soul-templates'
import { STYLE_DIMENSIONS } from '@/orbels/persona/style-dimensions'
import { CATALOG_SKILLS } from './skills'

export const MAX_ORBELS = 20

const portrait = (id: string, color: string, glyph: string) => {
  const name = id.charAt(0).toUpperCase() + id.slice(1)
  // The app brings the pictures itself.
  return { id, color, glyph, label: { en: name, zh: name }, imageUrl: null, cardUrl: null }
}

const NOT_HERE = { supported: false, note: { en: 'Not on this server', zh: '本服务器暂不提供' } }

/** What a new orbel can be made of. */
export const CATALOG: CloudOrbelCatalog = {
  avatars: [
    portrait('nova', '#0F6E56', '诺'),
    portrait('kai', '#185FA5', '凯'),
    portrait('mira', '#993C1D', '弥'),
    portrait('reed', '#5F5E5A', '里'),
    portrait('sola', '#BA7517', '索'),
    portrait('jun', '#26215C', '君'),
  ],
  soulTemplates: SOUL_TEMPLATES,
  styleDimensions: STYLE_DIMENSIONS,
  skills: CATALOG_SKILLS,
  soulHint: {
    en: 'Who is this Orbel, what matters to it, and what does it never do?',
    zh: '它是谁，看重什么，又绝不会做什么？',
  },
  capabilities: {
    timers: NOT_HERE,
    nap: NOT_HERE,
    dreaming: NOT_HERE,
    clones: NOT_HERE,
    customAvatarUpload: { supported: true },
    memoryBrowse: NOT_HERE,
    memoryWrite: NOT_HERE,
    cloudButler: { supported: true, modelSelection: true },
  },
  limits: { maxActiveUserOrbels: MAX_ORBELS, cloudButlerDailyTurnLimit: 0 },
}

const FIGURE_ID = /^fig1(?:-[a-z]+){6}$/

export const isAvatarId = (id: string) =>
  FIGURE_ID.test(id) || CATALOG.avatars.some((avatar) => avatar.id === id)
