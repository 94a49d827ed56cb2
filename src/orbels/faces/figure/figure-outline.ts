import type { FigureShape, FigureSplit } from './figure-parts'

/*
 * A figure lies in a box of 64 by 64 units. It is a flat outline, stacked into a thick token that
 * turns about its upright middle line. Greater depths lie nearer to the viewer.
 */

export type Point = readonly [x: number, y: number]

interface FigureShapeGeometry {
  /** Written in points alone, without arcs, so that a turn only has to move the points. */
  outline: string
  /** Midway between the eyes. */
  eyes: Point
  /** Where things stand on the head. */
  top: Point
  /** Where headphones sit, at the left and at the right. */
  ears: readonly [left: number, right: number]
  /** The middle of a disc that covers the upper right corner. */
  corner: Point
}

const SQUARE_BUILD = {
  top: [32, 12],
  ears: [9, 55],
  corner: [55, 12],
} as const

export const FIGURE_SHAPE_GEOMETRY: Record<FigureShape, FigureShapeGeometry> = {
  circle: {
    outline:
      'M32,12C44.7,12 55,22.3 55,35C55,47.7 44.7,58 32,58C19.3,58 9,47.7 9,35C9,22.3 19.3,12 32,12Z',
    eyes: [32, 34],
    ...SQUARE_BUILD,
  },
  squircle: {
    outline: 'M23,12L41,12Q55,12 55,26L55,44Q55,58 41,58L23,58Q9,58 9,44L9,26Q9,12 23,12Z',
    eyes: [32, 34],
    ...SQUARE_BUILD,
  },
  triangle: {
    outline: 'M28.8,16.2Q32,10 35.2,16.2L52.8,49.8Q56,56 49,56L15,56Q8,56 11.2,49.8Z',
    eyes: [32, 42],
    top: [32, 12],
    ears: [18, 46],
    corner: [50, 23],
  },
  arch: {
    outline: 'M9,35C9,22.3 19.3,12 32,12C44.7,12 55,22.3 55,35L55,54Q55,58 51,58L13,58Q9,58 9,54Z',
    eyes: [32, 37],
    ...SQUARE_BUILD,
  },
  pill: {
    outline:
      'M15,29C15,19.6 22.6,12 32,12C41.4,12 49,19.6 49,29L49,41C49,50.4 41.4,58 32,58C22.6,58 15,50.4 15,41Z',
    eyes: [32, 31],
    ...SQUARE_BUILD,
    ears: [15, 49],
  },
  leaf: {
    outline:
      'M9,35C9,22.3 19.3,12 32,12L51,12Q55,12 55,16L55,35C55,47.7 44.7,58 32,58L13,58Q9,58 9,54Z',
    eyes: [32, 35],
    ...SQUARE_BUILD,
  },
  fan: {
    outline: 'M9,58L9,16Q9,12 13,12C36.8,14.1 55.1,34.1 55,58Z',
    eyes: [25, 42],
    top: [23, 14],
    ears: [9, 47],
    corner: [46, 20],
  },
}

const SPLIT_OVERLAYS = {
  none: '',
  half: 'M32 0h32v64H32z',
  band: 'M0 45h64v19H0z',
  diag: 'M18 64h46V22z',
  cap: 'M0 0h64v22H0z',
}

/** The part of the face that has a lighter tone, to be cut to the outline. */
export function figureSplitOverlay(split: FigureSplit, shape: FigureShape): string {
  if (split !== 'corner') return SPLIT_OVERLAYS[split]
  const [x, y] = FIGURE_SHAPE_GEOMETRY[shape].corner
  return `M${x - 18} ${y}a18 18 0 1 0 36 0a18 18 0 1 0-36 0z`
}

export const FIGURE_FACE_DEPTH = 4
const FIGURE_BODY_DEPTHS = [-4, -3, -2, -1, 0, 1, 2, 3]

/** How much higher a layer lies than the one a unit behind it: the figure is seen from above. */
const FIGURE_DEPTH_LIFT = 0.35

export const FIGURE_REST_YAW = -12
const FIGURE_MAX_YAW = 60

export function figureTurn(yaw: number): { sine: number; cosine: number } {
  const degrees = Math.min(FIGURE_MAX_YAW, Math.max(-FIGURE_MAX_YAW, yaw))
  const angle = (degrees * Math.PI) / 180
  return { sine: Math.sin(angle), cosine: Math.cos(angle) }
}

const rounded = (value: number) => Math.round(value * 1000) / 1000

function placeLayer(depth: number, yaw: number) {
  const { sine, cosine } = figureTurn(yaw)
  return {
    squeeze: cosine,
    right: 32 * (1 - cosine) + depth * sine,
    down: -depth * FIGURE_DEPTH_LIFT,
  }
}

/** Draws what is written for the front view as part of the layer of this depth. */
export function figureLayerTransform(depth: number, yaw: number): string {
  const { squeeze, right, down } = placeLayer(depth, yaw)
  return `matrix(${[squeeze, 0, 0, 1, right, down].map(rounded).join(' ')})`
}

/** The thickness of the body: its layers behind the face, as one path. */
export function figureSidePath(shape: FigureShape, yaw: number): string {
  const { outline } = FIGURE_SHAPE_GEOMETRY[shape]
  return FIGURE_BODY_DEPTHS.map((depth) => {
    const { squeeze, right, down } = placeLayer(depth, yaw)
    return outline.replace(
      /([\d.]+),([\d.]+)/g,
      (_, x, y) => `${rounded(x * squeeze + right)},${rounded(Number(y) + down)}`,
    )
  }).join('')
}
