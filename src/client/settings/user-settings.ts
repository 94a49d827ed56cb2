import { resolveChatMaxImages } from '@/api/chat/chat-image-limit'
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
import type { MobileClient } from '../mobile-client'

export const CHAT_SETTINGS_KEY = 'orbel_chat_settings'
const MEMORY_SETTINGS_KEY = 'orbel-memory-settings'
const HARNESS_SETTINGS_KEY = 'harness-settings'

export interface UserSettingsMembers {
  getChatSettings(): Promise<ChatSettings>
  setChatSettings(settings: Partial<ChatSettings>): Promise<ChatSettings>
  getOrbelMemorySettings(): Promise<OrbelMemorySettings>
  setOrbelMemorySettings(settings: Partial<OrbelMemorySettings>): Promise<OrbelMemorySettings>
  getHarnessSettings(): Promise<HarnessSettings>
  setHarnessSettings(settings: Partial<HarnessSettings>): Promise<HarnessSettings>
  getChatMaxImages(): number
  /** The server has told another limit than the one known. */
  setChatMaxImages(limit: number): void
  _loadChatSettings(): ChatSettings
}

export function userSettingsMembers(
  client: Pick<MobileClient, 'authState' | '_accountStorageKey' | '_changeAuth'>,
): UserSettingsMembers {
  /** A stored record counts whole or not at all. */
  function load<Settings>(
    key: string,
    isValid: (value: unknown) => value is Partial<Settings>,
    normalize: (settings?: Partial<Settings>) => Settings,
  ): Settings {
    const stored = readLocalJson(client._accountStorageKey(key))
    return normalize(isValid(stored) ? stored : undefined)
  }

  function store<Settings>(key: string, settings: Settings): Settings {
    writeLocal(client._accountStorageKey(key), JSON.stringify(settings))
    return settings
  }

  const loadChatSettings = () => load(CHAT_SETTINGS_KEY, isValidChatSettings, normalizeChatSettings)

  return {
    getChatSettings: async () => loadChatSettings(),
    setChatSettings: async (settings) => store(CHAT_SETTINGS_KEY, normalizeChatSettings(settings)),
    getOrbelMemorySettings: async () =>
      load(MEMORY_SETTINGS_KEY, isValidOrbelMemorySettings, normalizeOrbelMemorySettings),
    setOrbelMemorySettings: async (settings) =>
      store(MEMORY_SETTINGS_KEY, normalizeOrbelMemorySettings(settings)),
    getHarnessSettings: async () =>
      load(HARNESS_SETTINGS_KEY, isValidHarnessSettings, normalizeHarnessSettings),
    setHarnessSettings: async (settings) =>
      store(HARNESS_SETTINGS_KEY, normalizeHarnessSettings(settings)),

    getChatMaxImages: () => resolveChatMaxImages(client.authState.globalSettings),

    setChatMaxImages(chatMaxImages) {
      const { globalSettings } = client.authState
      if (globalSettings?.chatMaxImages === chatMaxImages) return
      client._changeAuth({ globalSettings: { ...globalSettings, chatMaxImages } })
    },

    _loadChatSettings: loadChatSettings,
  }
}
