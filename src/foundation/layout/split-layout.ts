import { useSyncExternalStore } from 'react'

/** A tablet on its side has room for two columns. */
const SPLIT_LAYOUT_QUERY = '(orientation: landscape) and (min-width: 768px)'

function followSplitLayout(onChange: () => void): () => void {
  const query = window.matchMedia(SPLIT_LAYOUT_QUERY)
  query.addEventListener('change', onChange)
  return () => query.removeEventListener('change', onChange)
}

export const useSplitLayout = (): boolean =>
  useSyncExternalStore(followSplitLayout, () => window.matchMedia(SPLIT_LAYOUT_QUERY).matches)

/** What stands beside the conversation: the list of chats, the chat's panel, or nothing. */
export type SplitSide = 'left' | 'right' | 'none'
