import { useContext, useLayoutEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import {
  ActivePaneContext,
  pushOverlayBackHandler,
  useBackHandler,
} from '@/foundation/layout/back-handlers'
import { useSideRailBack } from '@/foundation/layout/side-rail-back'

interface Layer {
  isOpen: boolean
  close: () => void
}

interface NotesBack {
  search: Layer
  /** A sheet or dialog, which closes itself on Back. */
  hasDialog: boolean
  newEntry: Layer
  media: Layer
  note: Layer
  /** Media and notes lie over the list, not beside it. */
  isCovering: boolean
  folder: string
  goUp: () => void
}

/** What Back does, one thing after the other. Returns whether the side rail leads back instead. */
export function useNotesBack({
  search,
  hasDialog,
  newEntry,
  media,
  note,
  isCovering,
  folder,
  goUp,
}: NotesBack): boolean {
  const depth = folder ? folder.split('/').length : 0
  // What is seen goes first: a note that a search has found leads back to what else it found.
  const order = isCovering ? [media, note, search, newEntry] : [search, newEntry, media, note]
  const layers = order.filter((layer) => layer.isOpen)
  const first = layers[0]?.close ?? (depth > 0 ? goUp : undefined)
  useBackHandler(first, layers.length + depth)

  // The search goes before the dialog above it, which is asked first otherwise.
  const isActive = useContext(ActivePaneContext)
  const closeSearch = useLatest(search.close)
  const isSearchCovered = isActive && search.isOpen && hasDialog
  useLayoutEffect(() => {
    if (!isSearchCovered) return
    return pushOverlayBackHandler(() => {
      closeSearch.current()
      return true
    })
  }, [isSearchCovered, closeSearch])

  const railLayer = [media, note].find((layer) => layer.isOpen)
  return useSideRailBack('vault', railLayer?.close ?? (depth > 0 ? goUp : null))
}
