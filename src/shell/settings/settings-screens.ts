import type { TextKey } from '@/foundation/strings'

export type SettingsScreenId =
  | 'root'
  | 'chat'
  | 'vault'
  | 'about-me'
  | 'cloud-secrets'
  | 'cloud-desktop'
  | 'reminders'
  | 'miniprog'
  | 'delete-account'
  | 'delete-account-agreement'

/** Where Back leads. */
export const SETTINGS_PARENT: Record<SettingsScreenId, SettingsScreenId | null> = {
  root: null,
  chat: 'root',
  vault: 'root',
  'about-me': 'root',
  'cloud-secrets': 'root',
  'cloud-desktop': 'root',
  reminders: 'root',
  miniprog: 'root',
  'delete-account': 'root',
  'delete-account-agreement': 'delete-account',
}

export const SETTINGS_TITLE_KEYS: Record<SettingsScreenId, TextKey> = {
  root: 'settings.title',
  chat: 'settings.chat',
  vault: 'settings.vault',
  'about-me': 'settings.memory_cards',
  'cloud-secrets': 'settings.cloud_secrets',
  'cloud-desktop': 'settings.desktop',
  reminders: 'nav.reminders',
  miniprog: 'nav.miniprog',
  'delete-account': 'settings.privacy.delete_account',
  'delete-account-agreement': 'settings.privacy.delete_agreement_title',
}
