import { resolveChatMaxImages } from '@/api/chat/image-limit'
import {
  type ChatSettings,
  type HarnessSettings,
  isValidChatSettings,
  isValidHarnessSettings,
  isValidOrbelMemorySettings,
  normalizeChatSettings,
  normalizeHarnessSettings,
  normalizeOrbelMemorySettings,
  type OrbelMemorySettings,
} from '@/foundation/records/client-settings'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { createStore, type StoreView } from '@/foundation/state/store'
import type { Account } from '../account/account'

export const CHAT_SETTINGS_KEY = 'orbel_chat_settings'
const MEMORY_SETTINGS_KEY = 'orbel-memory-settings'
const HARNESS_SETTINGS_KEY = 'harness-settings'

export interface UserSettingsMembers {
  /** As they are now; whoever shows them follows the store. */
  chatSettings: StoreView<ChatSettings>
  getChatSettings(): Promise<ChatSettings>
  setChatSettings(settings: Partial<ChatSettings>): Promise<ChatSettings>
  getOrbelMemorySettings(): Promise<OrbelMemorySettings>
  setOrbelMemorySettings(settings: Partial<OrbelMemorySettings>): Promise<OrbelMemorySettings>
  harnessSettings: StoreView<HarnessSettings>
  getHarnessSettings(): Promise<HarnessSettings>
  setHarnessSettings(settings: Partial<HarnessSettings>): Promise<HarnessSettings>
  getChatMaxImages(): number
  /** The server has told another limit than the one known. */
  setChatMaxImages(limit: number): void
}

export function userSettings(account: Account) {
  /** One record of each profile, which is read when the profile changes. */
  function keep<Settings extends object>(
    key: string,
    isValid: (value: unknown) => value is Partial<Settings>,
    normalize: (settings?: Partial<Settings>) => Settings,
  ) {
    /** A stored record counts whole or not at all. */
    function load(): Settings {
      const stored = readLocalJson(account.storageKey(key))
      return normalize(isValid(stored) ? stored : undefined)
    }
    const store = createStore(load())
    return {
      store,
      reload: () => store.set(load()),
      get: async () => store.get(),
      async set(settings: Partial<Settings>): Promise<Settings> {
        const chosen = normalize(settings)
        writeLocal(account.storageKey(key), JSON.stringify(chosen))
        store.set(chosen)
        return chosen
      },
    }
  }

  const chat = keep(CHAT_SETTINGS_KEY, isValidChatSettings, normalizeChatSettings)
  const memory = keep(MEMORY_SETTINGS_KEY, isValidOrbelMemorySettings, normalizeOrbelMemorySettings)
  const harness = keep(HARNESS_SETTINGS_KEY, isValidHarnessSettings, normalizeHarnessSettings)

  const members: UserSettingsMembers = {
    chatSettings: chat.store,
    getChatSettings: chat.get,
    setChatSettings: chat.set,
    getOrbelMemorySettings: memory.get,
    setOrbelMemorySettings: memory.set,
    harnessSettings: harness.store,
    getHarnessSettings: harness.get,
    setHarnessSettings: harness.set,

    getChatMaxImages: () => resolveChatMaxImages(account.state.globalSettings),

    setChatMaxImages(chatMaxImages) {
      const { globalSettings } = account.state
      if (globalSettings?.chatMaxImages === chatMaxImages) return
      account.change({ globalSettings: { ...globalSettings, chatMaxImages } })
    },
  }

  return {
    members,
    chat: chat.store.get,
    harness: harness.store.get,
    reload() {
      for (const kept of [chat, memory, harness]) kept.reload()
    },
  }
}

export type UserSettings = ReturnType<typeof userSettings>
