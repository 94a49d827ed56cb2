import { expect, test } from 'vitest'
import { groupLetterAvatarSvg, groupLetterAvatarUrl } from './group-letter-avatar'

const draw = (names: (string | null)[]) => {
  const [, svg = ''] = groupLetterAvatarUrl(names).split(',')
  const picture = new DOMParser().parseFromString(decodeURIComponent(svg), 'image/svg+xml')
  return [...picture.querySelectorAll('text')]
}

test.each([
  [
    ['Ada', ' ', null, 'Bo', 'Cy', 'Di', 'Ed'],
    ['Ad', 'Bo', 'Cy', 'Di'],
  ],
  [[' ', null], ['群']],
  [['\ud83c', 'Bo\ud83c'], ['Bo']],
  [
    ['👍🏽 team', '👨‍👩‍👧‍👦 trip', '&<me'],
    ['👍🏽', '👨‍👩‍👧‍👦', '&<'],
  ],
])('the group %j shows %j', (names, letters) => {
  expect(draw(names).map((text) => text.textContent)).toEqual(letters)
})

test('each text stays on its tile', () => {
  document.body.innerHTML = groupLetterAvatarSvg(['王芳', '李雷'])
  const [left, right] = [...document.querySelectorAll('text')].map((text) => text.getBBox())
  expect(left!.x + left!.width).toBeLessThanOrEqual(64)
  expect(right!.x).toBeGreaterThanOrEqual(64)
})
