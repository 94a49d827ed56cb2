import { useState } from 'react'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { currentPackIndex, defaultPackMode, type PackMode, stepPackIndex } from '../files'
import type { PackFlatItem } from '../tree'
import type { Pack } from '../use-pack'

/** What of a pack is on screen, and the ways to the rest. */
export interface PackPlace {
  mode: PackMode
  setMode: (mode: PackMode) => void
  isGallery: boolean
  /** Of the current file; -1 for the overview. */
  index: number
  current: PackFlatItem<TurnArtifact> | undefined
  showsOutline: boolean
  setShowsOutline: (shown: boolean) => void
  /** A mode is given to see the file in that one. */
  showFile: (path: string, mode?: PackMode) => void
  /** For a path relative to the pack's folder, which may name no file of it. */
  showNamedFile: (relativePath: string) => void
  showOverview: () => void
  step: (by: 1 | -1) => void
}

export function usePackPlace({ dir, items, meta }: Pack): PackPlace {
  const [chosenMode, setMode] = useState<PackMode | null>(null)
  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const [showsOutline, setShowsOutline] = useState(false)
  const mode = chosenMode ?? defaultPackMode(meta)
  const isGallery = mode === 'gallery'
  const index = isGallery ? -1 : currentPackIndex(items, selectedPath, mode)

  function select(path: string | null, inMode = chosenMode): void {
    setSelectedPath(path)
    setMode(inMode)
    setShowsOutline(false)
  }

  return {
    mode,
    setMode,
    isGallery,
    index,
    current: items[index],
    showsOutline,
    setShowsOutline,
    showFile: select,
    showNamedFile(relativePath) {
      const path = `${dir}/${relativePath}`
      if (!items.some(({ file }) => file.path === path)) return
      select(path, isGallery ? 'sequence' : undefined)
    },
    showOverview: () => select(null, 'browse'),
    step(by) {
      const next = items[stepPackIndex(index, by, items.length)]
      if (next) setSelectedPath(next.file.path)
    },
  }
}
