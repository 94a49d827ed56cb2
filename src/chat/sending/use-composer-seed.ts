import { useEffect } from 'react'
import type { Composer } from '@/talk/composer/use-composer'
import { nextRequest } from '../chat-requests'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'

/** Puts the text that another part of the app has for a new chat into its composer. */
export function useComposerSeed(shell: LocalChatScreenProps, { store, openEdit }: Composer): void {
  const { requests, selectedId, onRequestTaken } = shell
  const request = nextRequest(requests, 'draft')
  // biome-ignore lint/correctness/useExhaustiveDependencies: each is taken once
  useEffect(() => {
    if (!request || request.sessionId !== selectedId) return
    store.set({ draft: request.text })
    onRequestTaken(request)
    // A field can't be drawn and focused while others are still being drawn.
    queueMicrotask(openEdit)
  }, [request, selectedId])
}
