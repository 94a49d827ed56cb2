import type { TextKey } from '@/foundation/strings'
import type { FIGURE_PART_LABELS } from '@/orbels/faces/figure/figure-parts'

type LabelledPart = keyof typeof FIGURE_PART_LABELS

/** The parts that are chosen by their drawing; the colours stand above them. */
export const FIGURE_EDITOR_ROWS: readonly { part: LabelledPart; label: TextKey }[] = [
  { part: 'shape', label: 'orbels.figure.part.shape' },
  { part: 'split', label: 'orbels.figure.part.split' },
  { part: 'eyes', label: 'orbels.figure.part.eyes' },
  { part: 'mouth', label: 'orbels.figure.part.mouth' },
  { part: 'accessory', label: 'orbels.figure.part.accessory' },
]

export const COLOR_ROW_MAX = 8
export const PART_ROW_MAX = 5

/** As few rows as hold at most `max` options each, with the options spread evenly over them. */
export const balancedColumns = (count: number, max: number): number =>
  Math.ceil(count / Math.ceil(count / max))
