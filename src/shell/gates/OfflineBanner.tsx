import { useSyncExternalStore } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { networkStatus } from '@/foundation/network/network-status'
import './gates.css'

export function OfflineBanner() {
  const { t } = useI18n()
  const { showBanner } = useSyncExternalStore(networkStatus.subscribe, networkStatus.getState)
  return (
    <div role="status" className="m-offline-banner">
      {showBanner && <p>{t('network.offline_banner')}</p>}
    </div>
  )
}
