import { useEffect } from 'react'
import type { ChatSettings } from '@/foundation/records/client-settings'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from './chat-screen-core'

/** The settings may have changed on their own screen since they were last read. */
export async function readChatSettings({ client, store }: ChatScreenCore): Promise<ChatSettings> {
  const chatSettings = await client.getChatSettings().catch(() => store.get().chatSettings)
  store.set({ chatSettings })
  return chatSettings
}

export function useChatSettings(core: ChatScreenCore, isPanelOpen: boolean): void {
  const selectedId = useStore(core.store, (state) => state.selectedId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each is an occasion to read them anew
  useEffect(() => {
    void readChatSettings(core)
  }, [core, selectedId, isPanelOpen])
}
