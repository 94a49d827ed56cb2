/*
 * Builds the SVG path data for eyes, mouth and brows from a part or mood and the point midway
 * between the eyes. A mood either stretches and shifts the open eyes or swaps them for a fixed
 * drawing of that eye kind. Finished strings begin with an absolute move, so a caller can join
 * several into one path.
 */
import type { FigureMood } from './figure-mood'
import type { Point } from './figure-outline'
import type { FigureEyes, FigureMouth } from './figure-parts'

/*
 * Eyes are written about their own centre, mouth and brows about the point midway between the
 * eyes. All are relative paths, so that they only have to be put in their place.
 */

const placeAt = (x: number, y: number, shape: string) => `M${x} ${y}${shape}`

/** Width, height and corner radius. */
const OPEN_EYES: Record<FigureEyes, readonly [number, number, number]> = {
  dot: [9.6, 9.6, 4.8],
  tall: [8, 13, 4],
  square: [8.4, 8.4, 1.8],
}

/**
 * Goes clockwise round a rounded rectangle from the left edge, just below the upper left corner.
 * Radii and straight sides are scaled apart: `tall` at high 0.45 has ry 1.8 and a straight side of
 * 2.25, in all 5.85, which is 13 * 0.45. For `dot` the straight sides are 0, which leaves a
 * circle.
 */
function figureEyeShape(eyes: FigureEyes, { wide = 1, high = 1 }): string {
  const [width, height, radius] = OPEN_EYES[eyes]
  const [rx, ry] = [radius * wide, radius * high]
  const [straightX, straightY] = [(width - 2 * radius) * wide, (height - 2 * radius) * high]
  const corner = (right: number, down: number) => `a${rx} ${ry} 0 0 1 ${right} ${down}`
  return [
    `m${-straightX / 2 - rx} ${-straightY / 2}`,
    `${corner(rx, -ry)}h${straightX}`,
    `${corner(rx, ry)}v${straightY}`,
    `${corner(-rx, ry)}h${-straightX}`,
    `${corner(-rx, -ry)}z`,
  ].join('')
}

interface OpenEyes {
  wide?: number
  high?: number
  right?: number
  down?: number
}

const EYES_BY_MOOD: Record<FigureMood, OpenEyes | Record<FigureEyes, string>> = {
  idle: {},
  think: { right: 2, down: -2.5 },
  work: { high: 0.45, down: 1.5 },
  wait: { wide: 1.18, high: 1.18 },
  error: { wide: 0.75, high: 0.75, down: 1.5 },
  happy: {
    dot: 'm-6 2.5a6 6 0 0 1 12 0a6 2 0 0 0-12 0z',
    tall: 'm-5 3a5 7 0 0 1 10 0a5 2.5 0 0 0-10 0z',
    square: 'm-6 4a.5.5 0 0 1-.4-.8l6-7a.5.5 0 0 1 .8 0l6 7a.5.5 0 0 1-.4.8h-3l-3-3.2-3 3.2z',
  },
  sleep: {
    dot: 'm-5.5-1a5.5 5.5 0 0 0 11 0z',
    tall: 'm-4.5 0a4.5 5 0 0 0 9 0z',
    square: 'm-4 0h8a1 1 0 0 1 1 1v1.5a1 1 0 0 1-1 1h-8a1 1 0 0 1-1-1v-1.5a1 1 0 0 1 1-1z',
  },
}

/** The left and the right eye. */
export function figureEyesForMood(eyes: FigureEyes, mood: FigureMood, [x, y]: Point): string[] {
  const look = EYES_BY_MOOD[mood]
  // Tells a record of drawings from a set of numbers by its `dot` key, so `OpenEyes` must not get
  // a field of that name.
  const isClosed = 'dot' in look
  const shape = isClosed ? look[eyes] : figureEyeShape(eyes, look)
  const { right = 0, down = 0 } = isClosed ? {} : look
  // For `think` about [32, 34] the eyes stand at x 26 and 42, y 31.5.
  return [-8, 8].map((side) => placeAt(x + side + right, y + down, shape))
}

const MOUTHS: Record<FigureMouth, string> = {
  none: '',
  smile: 'm-3.5 9a3.5 3.5 0 0 0 7 0z',
  o: 'm-2.2 10a2.2 2.2 0 1 0 4.4 0a2.2 2.2 0 1 0-4.4 0z',
  bar: 'm-2.2 9h4.4a1.3 1.3 0 0 1 0 2.6h-4.4a1.3 1.3 0 0 1 0-2.6z',
}

export function figureMouth(mouth: FigureMouth, [x, y]: Point): string {
  // `none` stays an empty string instead of becoming a move that draws nothing.
  return MOUTHS[mouth] && placeAt(x, y, MOUTHS[mouth])
}

/** Brows are lines with round ends. */
export const BROW_WIDTH = 2.8
/**
 * The round ends add half the width on either side, so a brow is seen 9 units long.
 */
const BROW_LENGTH = 9 - BROW_WIDTH

/**
 * An offset from the point between the eyes, and a slope: y grows downwards, so positive degrees
 * fall towards the right.
 */
type Brow = readonly [x: number, y: number, degrees: number]

const BROWS: Partial<Record<FigureMood, readonly [left: Brow, right: Brow]>> = {
  think: [
    [-8, -10, 0],
    [9, -13, -10],
  ],
  work: [
    [-8, -9.5, 12],
    [8, -9.5, -12],
  ],
  wait: [
    [-8, -12.5, 0],
    [8, -12.5, 0],
  ],
  error: [
    [-8, -10, -14],
    [8, -10, 14],
  ],
}

/**
 * Moods without an entry give an empty string.
 */
export function figureBrowsForMood(mood: FigureMood, [x, y]: Point): string {
  const brows = BROWS[mood] ?? []
  return brows.map(([right, down, angle]) => figureBrowBar(x + right, y + down, angle)).join('')
}

/**
 * The line is centred on the given point, so a change of angle turns the brow in place.
 */
function figureBrowBar(x: number, y: number, degrees: number): string {
  const angle = (degrees * Math.PI) / 180
  const [right, down] = [BROW_LENGTH * Math.cos(angle), BROW_LENGTH * Math.sin(angle)]
  return `M${x - right / 2} ${y - down / 2}l${right} ${down}`
}
