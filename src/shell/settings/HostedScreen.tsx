import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TextKey } from '@/foundation/strings'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { CloudSecretsPanel } from '../secrets/CloudSecretsPanel'
import type { SettingsScreenId } from './settings-screens'

const COMING: Partial<Record<SettingsScreenId, TextKey>> = {
  'about-me': 'mobile.coming.about_me',
  'cloud-desktop': 'mobile.coming.cloud_desktop',
  reminders: 'mobile.coming.reminders',
  miniprog: 'mobile.coming.miniprog',
}

/** Settings that belong to other parts of the app. */
export function HostedScreen({ screen }: { screen: SettingsScreenId }) {
  const { t } = useI18n()
  const client = useClient()
  if (screen === 'cloud-secrets') {
    return <CloudSecretsPanel onOpenUrl={(url) => void client.openWebPreview(url)} />
  }
  const coming = COMING[screen]
  return coming && <Placeholder>{t(coming)}</Placeholder>
}
