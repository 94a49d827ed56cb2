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
  /** The chat settings as they are now; whoever shows them follows the store. */
  chatSettings: StoreView<ChatSettings>
  getChatSettings(): Promise<ChatSettings>
  setChatSettings(settings: Partial<ChatSettings>): Promise<ChatSettings>
  getOrbelMemorySettings(): Promise<OrbelMemorySettings>
  setOrbelMemorySettings(settings: Partial<OrbelMemorySettings>): Promise<OrbelMemorySettings>
  getHarnessSettings(): Promise<HarnessSettings>
  setHarnessSettings(settings: Partial<HarnessSettings>): Promise<HarnessSettings>
  getChatMaxImages(): number
  /** The server has told another limit than the one known. */
  setChatMaxImages(limit: number): void
}

export function userSettings(account: Account) {
  /** A stored record counts whole or not at all. */
  function load<Settings>(
    key: string,
    isValid: (value: unknown) => value is Partial<Settings>,
    normalize: (settings?: Partial<Settings>) => Settings,
  ): Settings {
    const stored = readLocalJson(account.storageKey(key))
    return normalize(isValid(stored) ? stored : undefined)
  }

  function store<Settings>(key: string, settings: Settings): Settings {
    writeLocal(account.storageKey(key), JSON.stringify(settings))
    return settings
  }

  const loadChatSettings = () => load(CHAT_SETTINGS_KEY, isValidChatSettings, normalizeChatSettings)
  const chatSettings = createStore(loadChatSettings())

  const members: UserSettingsMembers = {
    chatSettings,
    getChatSettings: async () => chatSettings.get(),

    async setChatSettings(settings) {
      chatSettings.set(store(CHAT_SETTINGS_KEY, normalizeChatSettings(settings)))
      return chatSettings.get()
    },

    getOrbelMemorySettings: async () =>
      load(MEMORY_SETTINGS_KEY, isValidOrbelMemorySettings, normalizeOrbelMemorySettings),
    setOrbelMemorySettings: async (settings) =>
      store(MEMORY_SETTINGS_KEY, normalizeOrbelMemorySettings(settings)),
    getHarnessSettings: async () =>
      load(HARNESS_SETTINGS_KEY, isValidHarnessSettings, normalizeHarnessSettings),
    setHarnessSettings: async (settings) =>
      store(HARNESS_SETTINGS_KEY, normalizeHarnessSettings(settings)),

    getChatMaxImages: () => resolveChatMaxImages(account.state.globalSettings),

    setChatMaxImages(chatMaxImages) {
      const { globalSettings } = account.state
      if (globalSettings?.chatMaxImages === chatMaxImages) return
      account.change({ globalSettings: { ...globalSettings, chatMaxImages } })
    },
  }

  return {
    members,
    chat: chatSettings.get,
    /** Another profile has its own. */
    reload: () => chatSettings.set(loadChatSettings()),
  }
}

export type UserSettings = ReturnType<typeof userSettings>
