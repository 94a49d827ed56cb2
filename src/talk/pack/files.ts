import type { CloudJob } from '@/api/chat/cloud-chat-records'
import type { FrontMatterValue, ParsedFrontMatter } from '@/vault/text/front-matter'
import { PACK_INDEX_FILE } from '@/vault/workspace/delivery-resolution'

/** A pack is a folder of files that an agent hands over together, described by its index file. */

export const PACK_COMMENTS_FILE = '_comments.md'
const INDEX_ENDING = `/${PACK_INDEX_FILE}`

/** What the index file says of the pack. */
export interface PackMeta {
  /** Of the format. */
  spec?: number
  kind?: string
  title?: string
  summary?: string
  /** A link to a picture of the pack. */
  cover?: string
  layout?: string
}

/** A background job that waits for the user to look at a pack. */
export interface ReviewPackRef {
  jobId: string
  label?: string
}

export const isPackIndexPath = (path: string): boolean => path.endsWith(INDEX_ENDING)

export const packDirOfIndex = (indexPath: string): string =>
  indexPath.slice(0, -INDEX_ENDING.length)

/** The file that a link in a pack names; null when it leads out of the pack. */
export function resolvePackLink(packDir: string, link: string): string | null {
  if (/^(\/|[a-z]+:)/i.test(link)) return null
  const segments: string[] = []
  for (const segment of link.split('/')) {
    if (segment === '' || segment === '.') continue
    if (segment !== '..') segments.push(segment)
    else if (!segments.pop()) return null
  }
  return segments.length > 0 ? [packDir, ...segments].join('/') : null
}

export function metaText(value: FrontMatterValue | undefined): string | undefined {
  if (typeof value === 'string') return value.trim() || undefined
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined
}

export function metaNumber(value: FrontMatterValue | undefined): number | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined
  const number = String(value).trim() === '' ? Number.NaN : Number(value)
  return Number.isFinite(number) ? number : undefined
}

export function readPackMeta(data: ParsedFrontMatter['data']): PackMeta {
  return {
    spec: metaNumber(data.spec),
    kind: metaText(data.kind)?.toLowerCase(),
    title: metaText(data.title),
    summary: metaText(data.summary),
    cover: metaText(data.cover),
    layout: metaText(data.layout)?.toLowerCase(),
  }
}

/** By the folder of the pack; the first job that names it counts. */
export function reviewPacksByPath(jobs: CloudJob[]): Map<string, ReviewPackRef> {
  const packs = new Map<string, ReviewPackRef>()
  for (const { id, status, reviewPacks = [], summary } of jobs) {
    if (status !== 'review') continue
    const label = summary?.trim()
    for (const path of reviewPacks) {
      if (!packs.has(path)) packs.set(path, { jobId: id, ...(label && { label }) })
    }
  }
  return packs
}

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
