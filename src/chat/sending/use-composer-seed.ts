import { useEffect } from 'react'
import type { Composer } from '@/talk/composer/use-composer'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'

/** Puts the text that another part of the app has for a new chat into its composer. */
export function useComposerSeed(shell: LocalChatScreenProps, { store, openEdit }: Composer): void {
  const { composerSeed, selectedId, onComposerSeedConsumed } = shell
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same seed is taken once
  useEffect(() => {
    if (!composerSeed || composerSeed.sessionId !== selectedId) return
    store.set({ draft: composerSeed.text })
    onComposerSeedConsumed()
    // A field can't be drawn and focused while others are still being drawn.
    queueMicrotask(openEdit)
  }, [composerSeed, selectedId])
}
