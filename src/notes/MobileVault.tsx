import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconBook } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

interface MobileVaultProps {
  onOpenSyncSettings: () => void
  onRequestLogin: () => void
  /** A note to open; another `ts` opens the same one again. */
  initialFileTarget: { path: string; ts: number } | null
  maxSyncFileBytes: number
  signedIn: boolean
}

export function MobileVault(_props: MobileVaultProps) {
  const { t } = useI18n()
  return <Placeholder icon={<IconBook size={32} />}>{t('mobile.coming.notes')}</Placeholder>
}
