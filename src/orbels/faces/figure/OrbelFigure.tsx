/*
 * Draws a figure as one SVG of stacked layers. The wrapper spreads the parts record into single
 * props, and the memoised drawing turns them into path strings through the face, outline and
 * accessory helpers. One yaw goes into the layer transforms, the side path and the choice of what
 * the body hides, so these turn together. Later elements paint over earlier ones, so the order of
 * the markup is part of the picture.
 */
import { memo, useId } from 'react'
import { figureAccessory, type PlacedPiece } from './figure-accessories'
import { BROW_WIDTH, figureBrowsForMood, figureEyesForMood, figureMouth } from './figure-face'
import type { FigureMood, FigurePresence } from './figure-mood'
import {
  FIGURE_FACE_DEPTH,
  FIGURE_REST_YAW,
  FIGURE_SHAPE_GEOMETRY,
  figureLayerTransform,
  figureSidePath,
  figureSplitOverlay,
} from './figure-outline'
import type { FigureParts } from './figure-parts'
import { FIGURE_INK, figureTones } from './figure-tones'
import { QuestionMarkScene } from './QuestionMarkScene'
import './figure.css'

interface FigureLook {
  size?: number
  /** How far it is turned: below 0 it looks to the left. */
  yaw?: number
  state?: FigureMood
  scene?: FigurePresence['scene']
  /** Blinks while it has nothing to do. */
  animated?: boolean
  /**
   * With a title the drawing is announced as an image of that name; without one it is hidden from
   * screen readers.
   */
  title?: string
  className?: string
}

/** A small character made of the given parts, whose face tells its mood. */
export const OrbelFigure = ({ figure, ...look }: FigureLook & { figure: FigureParts }) => (
  <FigureDrawing {...figure} {...look} />
)

/** Takes the parts one by one, so that a new record of the same parts draws nothing anew. */
const FigureDrawing = memo(function FigureDrawing({
  shape,
  color,
  split,
  eyes,
  mouth,
  accessory,
  size = 36,
  yaw = FIGURE_REST_YAW,
  state = 'idle',
  scene = 'none',
  animated = false,
  title,
  className = '',
}: FigureParts & FigureLook) {
  // Each mounted figure needs an id of its own: a clip path is looked up by id in the whole page,
  // and two figures may have different outlines.
  const clipId = useId()
  const tones = figureTones(color)
  const { outline, eyes: eyeCentre } = FIGURE_SHAPE_GEOMETRY[shape]
  const layer = (depth: number) => figureLayerTransform(depth, yaw)
  const blinks = animated && state === 'idle'

  const bothEyes = figureEyesForMood(eyes, state, eyeCentre)
  const mouthPath = figureMouth(mouth, eyeCentre)
  // Blinking eyes are paths of their own, so that a style can reach them without the mouth;
  // otherwise eyes and mouth share one path. The two eye strings differ in their x, so they can
  // serve as keys.
  const drawFace = (depth: number, tone: string) => (
    <g transform={layer(depth)} fill={tone}>
      {blinks && bothEyes.map((eye) => <path key={eye} className="orbel-figure-eye" d={eye} />)}
      <path d={blinks ? mouthPath : bothEyes.join('') + mouthPath} />
    </g>
  )
  const brows = figureBrowsForMood(state, eyeCentre)
  const drawBrows = (depth: number, tone: string) =>
    brows && <path transform={layer(depth)} d={brows} stroke={tone} strokeWidth={BROW_WIDTH} />

  const splitPath = figureSplitOverlay(split, shape)
  const worn = figureAccessory(accessory, shape, yaw)
  // Takes out the fields that are no SVG attributes; the rest goes onto the path as it is.
  const drawWorn = ({ name, depth, isBehind: _, ...piece }: PlacedPiece) => (
    <path key={name} transform={layer(depth)} {...piece} />
  )

  // The shadow is the same face at a lesser depth. At the rest yaw of -12 the step from 4.3 to 7
  // moves the ink about 0.56 units left and 0.95 up, so the shadow shows at the right and below.
  return (
    <svg
      className={['orbel-figure', blinks && 'is-animated', className].filter(Boolean).join(' ')}
      viewBox="0 0 64 64"
      width={size}
      height={size}
      strokeLinecap="round"
      strokeLinejoin="round"
      role={title ? 'img' : undefined}
      aria-label={title}
      aria-hidden={!title}
    >
      {worn.filter(({ isBehind }) => isBehind).map(drawWorn)}
      <path d={figureSidePath(shape, yaw)} fill={tones.side} />
      <g transform={layer(FIGURE_FACE_DEPTH)}>
        <path d={outline} fill={tones.body} />
        {splitPath && (
          <>
            <clipPath id={clipId}>
              <path d={outline} />
            </clipPath>
            <path d={splitPath} fill={tones.split} clipPath={`url(#${clipId})`} />
          </>
        )}
      </g>
      {/* The features stand off from the face and throw their shadow on it. */}
      {drawFace(4.3, tones.faceShadow)}
      {drawBrows(4.3, tones.faceShadow)}
      {drawFace(7, FIGURE_INK)}
      {drawBrows(8.5, FIGURE_INK)}
      {worn.filter(({ isBehind }) => !isBehind).map(drawWorn)}
      {scene === 'question' && <QuestionMarkScene />}
    </svg>
  )
})
