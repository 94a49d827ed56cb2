import { FIGURE_SHAPE_GEOMETRY, figureTurn, type Point } from './figure-outline'
import type { FigureAccessory, FigureShape } from './figure-parts'
import { FIGURE_INK } from './figure-tones'

interface Piece {
  d: string
  fill?: string
  stroke?: string
  strokeWidth?: number
}

/** One path of the drawing, with the attributes that colour it. */
export interface PlacedPiece extends Piece {
  name: string
  depth: number
  /** The body is painted over it. */
  isBehind?: boolean
}

/** Light on a dark page and dark on a light one. */
const TEXT_COLOR = 'currentColor'
const GREEN = '#22C55E'
const AMBER = '#EAB308'

const line = (d: string, strokeWidth: number, stroke = TEXT_COLOR): Piece => ({
  d,
  fill: 'none',
  stroke,
  strokeWidth,
})

/** Relative paths from where the thing stands on the head. */
const HEADWEAR: Partial<Record<FigureAccessory, Piece[]>> = {
  antenna: [
    line('v-6', 2.5),
    { d: 'm-2.8-7.5a2.8 2.8 0 1 0 5.6 0a2.8 2.8 0 1 0-5.6 0z', fill: TEXT_COLOR },
  ],
  sprout: [line('v-6', 2), { d: 'm0-5q5-6 11-4q-5 6-11 4zm0 1q-4-4-8-2q4 4 8 2z', fill: GREEN }],
  beret: [
    {
      d: 'm-17 5q5-11 19-11q13 1 13 8q-16-3-32 3zm14.2-12a1.8 1.8 0 1 0 3.6 0a1.8 1.8 0 1 0-3.6 0z',
      fill: TEXT_COLOR,
    },
  ],
  crown: [
    { d: 'm-9 2v-9l4.5 4 4.5-6 4.5 6 4.5-4v9z', fill: AMBER, stroke: AMBER, strokeWidth: 1.5 },
  ],
}

const GLASSES = line(
  'm-15.5 0a7.5 7.5 0 1 0 15 0a7.5 7.5 0 1 0-15 0m16 0a7.5 7.5 0 1 0 15 0a7.5 7.5 0 1 0-15 0',
  2.2,
  FIGURE_INK,
)

/** In the order in which they are painted. */
export function figureAccessory(
  accessory: FigureAccessory,
  shape: FigureShape,
  yaw: number,
): PlacedPiece[] {
  const { eyes, top, ears } = FIGURE_SHAPE_GEOMETRY[shape]
  if (accessory === 'headphones') return headphones(ears, yaw)
  if (accessory === 'glasses') return [place(GLASSES, 'glasses', eyes, 8)]
  const pieces = HEADWEAR[accessory] ?? []
  return pieces.map((piece, at) => place(piece, `${accessory}-${at}`, top, 0))
}

const place = (piece: Piece, name: string, [x, y]: Point, depth: number): PlacedPiece => ({
  ...piece,
  d: `M${x} ${y}${piece.d}`,
  name,
  depth,
})

/** A figure that is turned by less looks ahead, and both ear cups are seen whole. */
const TURNED_SINE = 0.02

function headphones([left, right]: readonly [number, number], yaw: number): PlacedPiece[] {
  const { sine } = figureTurn(yaw)
  const middle = (left + right) / 2
  const reach = (right - left) / 2 + 3
  const band = line(`m${-reach} 0a${reach} 26 0 0 1 ${2 * reach} 0`, 3)
  const cup = (name: string, side: number) => ({
    ...place(line(`m${side * reach}-2.5v6`, 7), name, [middle, 33], 0),
    isBehind: side * sine > TURNED_SINE,
  })
  return [place(band, 'band', [middle, 33], 0), cup('left', -1), cup('right', 1)]
}
