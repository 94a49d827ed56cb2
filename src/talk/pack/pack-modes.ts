import type { PackMeta } from './pack-files'

export const PACK_VIEW_MODES = ['gallery', 'sequence', 'sheet'] as const

/** Ways to look through a pack; every pack can be browsed, artboards also in the others. */
export type PackMode = (typeof PACK_VIEW_MODES)[number] | 'browse'

const SUPPORTED_SPEC = 1

export const isNewerPack = ({ spec = SUPPORTED_SPEC }: PackMeta) => spec > SUPPORTED_SPEC

export const isArtboardPack = (meta: PackMeta) => meta.kind === 'artboard' && !isNewerPack(meta)

export function defaultPackMode(meta: PackMeta): PackMode {
  if (!isArtboardPack(meta)) return 'browse'
  return PACK_VIEW_MODES.find((mode) => mode === meta.layout) ?? 'gallery'
}

/** Which item is shown; -1 for the overview. */
export function currentPackIndex(
  items: { file: { path: string } }[],
  selectedPath: string | null,
  mode: PackMode,
): number {
  const selected = items.findIndex(({ file }) => file.path === selectedPath)
  const startsWithFirst = selectedPath === null && (mode === 'sequence' || mode === 'sheet')
  return startsWithFirst && items.length > 0 ? 0 : selected
}

/** From the overview a step leads to the near end of the items; beyond an end there is nothing. */
export function stepPackIndex(index: number, step: 1 | -1, count: number): number {
  if (index < 0) return step > 0 ? 0 : count - 1
  return Math.min(Math.max(index + step, 0), count - 1)
}
