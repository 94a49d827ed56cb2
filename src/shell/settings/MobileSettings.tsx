import type { AvatarState } from '@/api/media/avatar-state'
import type { UserRecord } from '@/client/account/auth-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import type { StorageUsage } from '@/vault/sync/storage-usage'
import type { SettingsScreenId } from './settings-screens'

export interface MobileSettingsProps {
  active: boolean
  screen: SettingsScreenId
  onScreenChange: (screen: SettingsScreenId) => void
  user: UserRecord | null
  avatar: AvatarState | null
  cloudStorage: StorageUsage | null
  grantCount: number
  onLogout: () => Promise<void>
}

export function MobileSettings({ user, onLogout }: MobileSettingsProps) {
  const { t } = useI18n()
  return (
    <Section title={user?.username}>
      <Row title={t('auth.logout')} danger onClick={onLogout} />
    </Section>
  )
}
