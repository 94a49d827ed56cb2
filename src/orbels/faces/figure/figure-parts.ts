/*
 * Holds the vocabulary of figures and the text form in which one is stored as an id. The label
 * records are the source: their keys give the value lists, the lists give the types, and
 * `PART_VALUES` joins them with the colours. Parsing, formatting and random choice all walk the
 * same list of parts, so the order of that list fixes what each place in an id means.
 */
import type { LocalizedText } from '@/api/orbels/cloud-orbel-catalog'

const text = (en: string, zh: string): LocalizedText => ({ en, zh })

/** What a figure can be made of, in the order in which its editor offers it. */
export const FIGURE_PART_LABELS = {
  shape: {
    circle: text('Circle', '圆'),
    squircle: text('Squircle', '方圆'),
    triangle: text('Triangle', '三角'),
    arch: text('Arch', '拱门'),
    pill: text('Pill', '胶囊'),
    leaf: text('Leaf', '叶片'),
    fan: text('Fan', '扇形'),
  },
  split: {
    none: text('None', '无'),
    half: text('Half', '半分'),
    band: text('Band', '底带'),
    diag: text('Diagonal', '斜切'),
    corner: text('Corner', '角圆'),
    cap: text('Cap', '顶盖'),
  },
  eyes: {
    dot: text('Dot', '圆点'),
    tall: text('Capsule', '竖条'),
    square: text('Square', '方块'),
  },
  mouth: {
    none: text('None', '无'),
    smile: text('Smile', '微笑'),
    o: text('Round', '圆口'),
    bar: text('Line', '横线'),
  },
  accessory: {
    none: text('None', '无'),
    antenna: text('Antenna', '天线'),
    headphones: text('Headphones', '耳机'),
    glasses: text('Glasses', '眼镜'),
    sprout: text('Sprout', '小芽'),
    beret: text('Beret', '贝雷帽'),
    crown: text('Crown', '皇冠'),
  },
}

/**
 * `Object.keys` is typed as plain strings; the cast brings the literal names back. The names keep
 * the order in which the labels are written.
 */
const namesOf = <Name extends string>(labels: Record<Name, LocalizedText>) =>
  Object.keys(labels) as Name[]

export const FIGURE_SHAPES = namesOf(FIGURE_PART_LABELS.shape)
export const FIGURE_SPLITS = namesOf(FIGURE_PART_LABELS.split)
export const FIGURE_EYES = namesOf(FIGURE_PART_LABELS.eyes)
const FIGURE_MOUTHS = namesOf(FIGURE_PART_LABELS.mouth)
export const FIGURE_ACCESSORIES = namesOf(FIGURE_PART_LABELS.accessory)

export type FigureShape = (typeof FIGURE_SHAPES)[number]
export type FigureSplit = (typeof FIGURE_SPLITS)[number]
export type FigureEyes = (typeof FIGURE_EYES)[number]
export type FigureMouth = (typeof FIGURE_MOUTHS)[number]
export type FigureAccessory = (typeof FIGURE_ACCESSORIES)[number]

/**
 * `as const` keeps the ids as literals, from which the colour type is made. The first entry also
 * stands in for unknown colours.
 */
export const FIGURE_COLORS = [
  { id: 'blue', hex: '#3B82F6', label: text('Blue', '蓝') },
  { id: 'cyan', hex: '#06B6D4', label: text('Cyan', '青') },
  { id: 'green', hex: '#22C55E', label: text('Green', '绿') },
  { id: 'yellow', hex: '#EAB308', label: text('Yellow', '黄') },
  { id: 'orange', hex: '#F97316', label: text('Orange', '橙') },
  { id: 'rose', hex: '#F43F5E', label: text('Rose', '玫红') },
  { id: 'magenta', hex: '#D946EF', label: text('Magenta', '品红') },
  { id: 'purple', hex: '#8B5CF6', label: text('Purple', '紫') },
  { id: 'brown', hex: '#A16207', label: text('Brown', '棕') },
] as const

type FigureColorId = (typeof FIGURE_COLORS)[number]['id']

/** A small character that the app draws itself. */
export interface FigureParts {
  shape: FigureShape
  color: FigureColorId
  split: FigureSplit
  eyes: FigureEyes
  mouth: FigureMouth
  accessory: FigureAccessory
}

/** In the order in which a figure's id names them. */
const PART_VALUES: { [Part in keyof FigureParts]: readonly FigureParts[Part][] } = {
  shape: FIGURE_SHAPES,
  color: FIGURE_COLORS.map(({ id }) => id),
  split: FIGURE_SPLITS,
  eyes: FIGURE_EYES,
  mouth: FIGURE_MOUTHS,
  accessory: FIGURE_ACCESSORIES,
}

/**
 * Reordering, adding or removing a part changes how ids are read, so ids written before would be
 * refused.
 */
const PARTS = Object.keys(PART_VALUES) as (keyof FigureParts)[]

/**
 * Ends with the dash, so that cutting it off leaves just the values.
 */
const FIGURE_ID_PREFIX = 'fig1-'

/** The figure that an avatar id spells out; null for any other id. */
export function parseFigureId(id: unknown): FigureParts | null {
  if (typeof id !== 'string') return null
  const name = id.trim().toLowerCase()
  const values = name.slice(FIGURE_ID_PREFIX.length).split('-')
  const isFigure =
    name.startsWith(FIGURE_ID_PREFIX) &&
    values.length === PARTS.length &&
    PARTS.every((part, at) => (PART_VALUES[part] as readonly string[]).includes(values[at] ?? ''))
  return isFigure ? figureOf((_, at) => values[at]) : null
}

/**
 * Checks nothing: the parts are joined as they are.
 */
export function formatFigureId(figure: FigureParts): string {
  return FIGURE_ID_PREFIX + PARTS.map((part) => figure[part]).join('-')
}

export function isFigureId(id: unknown): boolean {
  return parseFigureId(id) !== null
}

/**
 * `random` must give numbers from 0 up to but not including 1; a 1 would point past the end of a
 * list and leave the part undefined.
 */
export function randomFigure(random: () => number = Math.random): FigureParts {
  return figureOf((part) => {
    const values = PART_VALUES[part]
    return values[Math.floor(random() * values.length)]
  })
}

/**
 * The cast hides that `choose` may give undefined, so callers must see to it that each part gets a
 * known value, as the parser does before it calls this.
 */
const figureOf = (choose: (part: keyof FigureParts, at: number) => string | undefined) =>
  Object.fromEntries(PARTS.map((part, at) => [part, choose(part, at)])) as unknown as FigureParts

/**
 * Takes any string; one that is no known id gets the hex of blue.
 */
export function figureColorHex(color: string): string {
  return (FIGURE_COLORS.find(({ id }) => id === color) ?? FIGURE_COLORS[0]).hex
}
