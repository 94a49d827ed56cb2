import type { LocalizedText } from '@/api/orbels/cloud-orbel-catalog'
import { figureColorHex, formatFigureId, parseFigureId } from '../figure/figure-parts'

/** What an avatar id stands for. */
export interface AvatarPreset {
  id: string
  color: string
  /** Shown where there is no picture; empty for a figure. */
  glyph: string
  label: LocalizedText
}

const portrait = (id: string, color: string, glyph: string, name: string): AvatarPreset => ({
  id,
  color,
  glyph,
  label: { en: name, zh: name },
})

const NOVA = portrait('nova', '#0F6E56', '诺', 'Nova')

export const BUILTIN_PORTRAITS: readonly AvatarPreset[] = [
  NOVA,
  portrait('kai', '#185FA5', '凯', 'Kai'),
  portrait('mira', '#993C1D', '弥', 'Mira'),
  portrait('reed', '#5F5E5A', '里', 'Reed'),
  portrait('sola', '#BA7517', '索', 'Sola'),
  portrait('jun', '#26215C', '君', 'Jun'),
]

const BUTLER_AVATAR = portrait('butler', '#8AC8FF', 'O', 'Orbel')

const FIGURE_PRESET_LABEL: LocalizedText = { en: 'Figure', zh: '捏脸形象' }

/** An id that stands for nothing is given the first portrait. */
export function resolveAvatarPreset(avatarId: string | null | undefined): AvatarPreset {
  const id = avatarId?.trim().toLowerCase()
  const figure = parseFigureId(id)
  if (figure) {
    const color = figureColorHex(figure.color)
    return { id: formatFigureId(figure), color, glyph: '', label: FIGURE_PRESET_LABEL }
  }
  return [BUTLER_AVATAR, ...BUILTIN_PORTRAITS].find((preset) => preset.id === id) ?? NOVA
}
