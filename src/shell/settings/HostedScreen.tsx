/*
 * Picks the panel for a settings screen whose content is supplied by another part of the app, and
 * connects it to the client or to navigation where it needs that. An id without a panel here draws
 * nothing.
 */
import { useClient } from '@/client/ClientProvider'
import { EgressSettingsPanel } from '@/computer/egress/EgressSettingsPanel'
import { MiniprogSettingsPanel } from '@/miniprog/settings/MiniprogSettingsPanel'
import { AboutMeSettings } from '@/orbels/memory-cards/AboutMeSettings'
import { RemindersPanel } from '@/orbels/reminders/RemindersPanel'
import { OPEN_CLOUD_HOME_EVENT } from '../navigation/use-navigation-requests'
import { CloudSecretsPanel } from '../secrets/CloudSecretsPanel'
import type { SettingsScreenId } from './settings-screens'

/** Settings that belong to other parts of the app. */
export function HostedScreen({ screen }: { screen: SettingsScreenId }) {
  const client = useClient()
  if (screen === 'cloud-secrets') {
    return <CloudSecretsPanel onOpenUrl={(url) => void client.openWebPreview(url)} />
  }
  if (screen === 'about-me') return <AboutMeSettings />
  if (screen === 'reminders') {
    return <RemindersPanel onOpenChat={({ orbel }) => openHomeOf(orbel)} />
  }
  if (screen === 'miniprog') return <MiniprogSettingsPanel variant="mobile" />
  if (screen === 'cloud-desktop') return <EgressSettingsPanel />
  return null
}

/**
 * Defined below the component, which works because it is called only on a press, long after the
 * module has loaded. The panel doesn't navigate itself: the ids travel in a document event for
 * whoever listens.
 */
const openHomeOf = ({ id, homeSessionId }: { id: string; homeSessionId: string }) => {
  const detail = { homeSessionId, orbelId: id }
  document.dispatchEvent(new CustomEvent(OPEN_CLOUD_HOME_EVENT, { detail }))
}
