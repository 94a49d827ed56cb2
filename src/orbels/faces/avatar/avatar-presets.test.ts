import { expect, test } from 'vitest'
import { resolveAvatarPreset } from './avatar-presets'

test.each([
  [' Butler ', 'butler', '#8AC8FF'],
  ['KAI', 'kai', '#185FA5'],
  ['FIG1-arch-green-band-tall-o-antenna', 'fig1-arch-green-band-tall-o-antenna', '#22C55E'],
  ['fig1-arch-pink-band-tall-o-antenna', 'nova', '#0F6E56'],
  ['', 'nova', '#0F6E56'],
])('the avatar id "%s" stands for %s', (avatarId, id, color) => {
  expect(resolveAvatarPreset(avatarId)).toMatchObject({ id, color })
})
