import { useMemo } from 'react'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'
import { type PackMeta, packDirOfIndex, readPackMeta } from './files'
import type { PackHost } from './host'
import { usePackText } from './loading'
import { buildPackTree, flattenPackItems, type PackFlatItem, type PackGroup } from './tree'

export interface Pack {
  dir: string
  tree: PackGroup<TurnArtifact>
  items: PackFlatItem<TurnArtifact>[]
  /** What the index file says; empty until it is loaded. */
  meta: PackMeta
  isLoading: boolean
  hasHeaderError: boolean
  /** The text of the index file below its header. */
  introduction: string
  /** From the index file, or the name of the folder. */
  title: string
}

/** The pack that the index file stands for, out of all files of the chat. */
export function usePack(host: PackHost, indexPath: string, artifacts: TurnArtifact[]): Pack {
  const dir = packDirOfIndex(indexPath)
  const tree = useMemo(() => buildPackTree(dir, artifacts), [dir, artifacts])
  const items = useMemo(() => flattenPackItems(tree), [tree])
  const { value: index = '', loading } = usePackText(host, tree.index)
  const { data, body, error } = useMemo(() => parseFrontMatter(index), [index])
  const meta = useMemo(() => readPackMeta(data), [data])
  return {
    dir,
    tree,
    items,
    meta,
    isLoading: loading,
    hasHeaderError: error !== undefined,
    introduction: body.trim(),
    title: meta.title ?? deliveryBaseName(dir),
  }
}
