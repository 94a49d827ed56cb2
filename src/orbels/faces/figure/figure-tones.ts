import { figureColorHex } from './figure-parts'

export const FIGURE_INK = '#1b1d22'

/** The colour, written #rrggbb, with another in place of the rest. */
function mixColors(color: string, share: number, other: string): string {
  const channels = [1, 3, 5].map((at) => {
    const [own, added] = [color, other].map((hex) => Number.parseInt(hex.slice(at, at + 2), 16))
    return Math.round((own ?? 0) * share + (added ?? 0) * (1 - share))
  })
  return `rgb(${channels.join(' ')})`
}

/** Mixed here rather than in the style sheet: older web views can't. */
export function figureTones(colorId: string) {
  const body = figureColorHex(colorId)
  return {
    body,
    side: mixColors(body, 0.62, '#000000'),
    split: mixColors(body, 0.55, '#ffffff'),
    faceShadow: mixColors(body, 0.72, '#000000'),
  }
}
