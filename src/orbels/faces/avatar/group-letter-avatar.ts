import { lettersOf } from '@/foundation/values/letters'
import { BUILTIN_PORTRAITS } from './avatar-presets'

const MAX_TILES = 4
const GROUP = '群'

/** The icon of a group without a picture: its members' first letters, each on a tile. */
export function groupLetterAvatarSvg(
  names: readonly (string | null | undefined)[],
  size = 128,
): string {
  const letters = names.map(firstLetters).filter(Boolean).slice(0, MAX_TILES)
  const tiles = (letters.length ? letters : [GROUP]).map((text, at, all) =>
    drawTile(text, at, all.length, size),
  )
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}"`,
    ` viewBox="0 0 ${size} ${size}">${tiles.join('')}</svg>`,
  ].join('')
}

export function groupLetterAvatarUrl(names: readonly (string | null | undefined)[], size?: number) {
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(groupLetterAvatarSvg(names, size))}`
}

/** Computers cut names too, and half of an emoji can't stand in an address. */
const firstLetters = (name: string | null | undefined) =>
  lettersOf((name ?? '').replace(/\p{Surrogate}/gu, '').trim())
    .slice(0, 2)
    .join('')
    .trim()

/** One fills the square, two share it; of three the first is as tall as the others together. */
function drawTile(text: string, at: number, count: number, size: number): string {
  const isRight = count === 3 ? at > 0 : at % 2 === 1
  const isLow = count === 3 ? at === 2 : at > 1
  const isTall = count < 3 || (count === 3 && at === 0)
  const width = count === 1 ? size : size / 2
  const height = isTall ? size : size / 2
  const [x, y] = [isRight ? width : 0, isLow ? height : 0]
  const usualSize = size * (count < 3 ? 0.38 : 0.28)
  const fontSize = Math.round(Math.min(usualSize, (0.85 * width) / widthInEms(text)))
  return [
    `<rect x="${x}" y="${y}" width="${width}" height="${height}"`,
    ` fill="${BUILTIN_PORTRAITS[at]?.color}"/>`,
    `<text x="${x + width / 2}" y="${y + height / 2}" text-anchor="middle"`,
    ` dominant-baseline="central" fill="#fff" font-weight="700" font-size="${fontSize}"`,
    ` font-family="system-ui, -apple-system, 'Segoe UI', sans-serif">${escapeXml(text)}</text>`,
  ].join('')
}

/** Chinese letters are as wide as they are high; two would run into the next tile. */
const widthInEms = (text: string) =>
  lettersOf(text).reduce((sum, letter) => sum + (letter >= '\u1100' ? 1 : 0.55), 0)

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&apos;',
}

const escapeXml = (text: string) => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign)
