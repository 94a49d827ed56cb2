import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TextKey } from '@/foundation/strings'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { MiniprogSettingsPanel } from '@/miniprog/settings/MiniprogSettingsPanel'
import { AboutMeSettings } from '@/orbels/memory-cards/AboutMeSettings'
import { RemindersPanel } from '@/orbels/reminders/RemindersPanel'
import { OPEN_CLOUD_HOME_EVENT } from '../navigation/use-navigation-requests'
import { CloudSecretsPanel } from '../secrets/CloudSecretsPanel'
import type { SettingsScreenId } from './settings-screens'

const COMING: Partial<Record<SettingsScreenId, TextKey>> = {
  'cloud-desktop': 'mobile.coming.cloud_desktop',
}

/** Settings that belong to other parts of the app. */
export function HostedScreen({ screen }: { screen: SettingsScreenId }) {
  const { t } = useI18n()
  const client = useClient()
  if (screen === 'cloud-secrets') {
    return <CloudSecretsPanel onOpenUrl={(url) => void client.openWebPreview(url)} />
  }
  if (screen === 'about-me') return <AboutMeSettings />
  if (screen === 'reminders') {
    return <RemindersPanel onOpenChat={({ orbel }) => openHomeOf(orbel)} />
  }
  if (screen === 'miniprog') return <MiniprogSettingsPanel variant="mobile" />
  const coming = COMING[screen]
  return coming && <Placeholder>{t(coming)}</Placeholder>
}

const openHomeOf = ({ id, homeSessionId }: { id: string; homeSessionId: string }) => {
  const detail = { homeSessionId, orbelId: id }
  document.dispatchEvent(new CustomEvent(OPEN_CLOUD_HOME_EVENT, { detail }))
}
