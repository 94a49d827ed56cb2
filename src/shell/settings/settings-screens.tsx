import type { ComponentType } from 'react'
import { useClient } from '@/client/ClientProvider'
import { EgressSettingsPanel } from '@/computer/egress/EgressSettingsPanel'
import type { TextKey } from '@/foundation/strings'
import { lateScreen } from '@/foundation/widgets/late-screen'
import { AboutMeSettings } from '@/orbels/memory-cards/AboutMeSettings'
import type { StorageUsage } from '@/vault/status/storage-usage'
import { AccountDeletionAgreement, AccountDeletionScreen } from './AccountDeletionScreen'
import { ChatSettingsScreen, ChatSummary } from './ChatSettingsScreen'
import { NotesSyncScreen, NotesSyncSummary } from './NotesSyncScreen'
import { RemindersScreen } from './RemindersScreen'
import type { SettingsData } from './use-settings-data'

/** The list of chats does without these; with the second comes all that it shares with the mini programs. */
export const CloudSecretsPanel = lateScreen(() =>
  import('../secrets/CloudSecretsPanel').then((module) => module.CloudSecretsPanel),
)
export const MiniprogSettings = lateScreen(() =>
  import('@/miniprog/settings/MiniprogSettingsPanel').then(
    (module) => module.MiniprogSettingsPanel,
  ),
)

const SCREENS = {
  root: { title: 'settings.title', parent: null, Screen: null },
  chat: {
    title: 'settings.chat',
    parent: 'root',
    Screen: ChatSettingsScreen,
    summary: ChatSummary,
  },
  vault: {
    title: 'settings.vault',
    parent: 'root',
    Screen: NotesSyncScreen,
    summary: NotesSyncSummary,
  },
  'about-me': {
    title: 'settings.memory_cards',
    parent: 'root',
    Screen: AboutMeSettings,
    summary: 'memory_cards.about_me.row_desc',
  },
  'cloud-secrets': {
    title: 'settings.cloud_secrets',
    parent: 'root',
    Screen: function CloudSecrets() {
      const client = useClient()
      return <CloudSecretsPanel onOpenUrl={(url) => void client.openWebPreview(url)} />
    },
    summary: 'settings.cloud_secrets.cloud_only',
  },
  'cloud-desktop': {
    title: 'settings.desktop',
    parent: 'root',
    Screen: EgressSettingsPanel,
    summary: 'settings.desktop.egress_title',
  },
  reminders: {
    title: 'nav.reminders',
    parent: 'root',
    Screen: RemindersScreen,
    summary: 'reminders.lede',
  },
  miniprog: {
    title: 'nav.miniprog',
    parent: 'root',
    Screen: () => <MiniprogSettings variant="mobile" />,
  },
  'delete-account': {
    title: 'settings.privacy.delete_account',
    parent: 'root',
    Screen: AccountDeletionScreen,
    unlisted: true,
  },
  'delete-account-agreement': {
    title: 'settings.privacy.delete_agreement_title',
    parent: 'delete-account',
    Screen: AccountDeletionAgreement,
  },
} as const

export type SettingsScreenId = keyof typeof SCREENS

interface SettingsScreen {
  title: TextKey
  /** Where Back leads. */
  parent: SettingsScreenId | null
  /** Null for the first one, from which the others are reached. */
  Screen: ComponentType<SettingsScreenProps> | null
  /** What the first one says of it below its title. */
  summary?: TextKey | ComponentType<Pick<SettingsScreenProps, 'data'>>
  /** Has its row elsewhere on the first one than in the list of ways. */
  unlisted?: boolean
}

/** What a screen may ask for. */
interface SettingsScreenProps {
  data: SettingsData
  cloudStorage: StorageUsage | null
  onScreenChange: (screen: SettingsScreenId) => void
}

export const SETTINGS_SCREENS: Readonly<Record<SettingsScreenId, SettingsScreen>> = SCREENS
