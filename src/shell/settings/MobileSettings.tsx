import { type UIEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { EgressSettingsPanel } from '@/computer/egress/EgressSettingsPanel'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { MiniprogSettingsPanel } from '@/miniprog/settings/MiniprogSettingsPanel'
import { AboutMeSettings } from '@/orbels/memory-cards/AboutMeSettings'
import { RemindersPanel } from '@/orbels/reminders/RemindersPanel'
import { OPEN_CLOUD_HOME_EVENT } from '../navigation/use-navigation'
import { CloudSecretsPanel } from '../secrets/CloudSecretsPanel'
import { AccountDeletionAgreement, AccountDeletionScreen } from './AccountDeletionScreen'
import { ChatSettingsScreen } from './ChatSettingsScreen'
import { NotesSyncScreen } from './NotesSyncScreen'
import { type MobileSettingsProps, SettingsRoot } from './SettingsRoot'
import { SETTINGS_PARENT, SETTINGS_TITLE_KEYS, type SettingsScreenId } from './settings-screens'
import { useSettingsData } from './use-settings-data'
import './settings.css'

/** As many taps on the version as show the recovery of notes. */
const TAPS_TO_UNLOCK = 5

export function MobileSettings(props: MobileSettingsProps) {
  const { active, screen, onScreenChange, cloudStorage } = props
  const { t } = useI18n()
  const data = useSettingsData(active)
  const { page, cameFrom, rememberScroll } = useReturnToRoot(screen)
  const [versionTaps, setVersionTaps] = useState(0)

  const parent = SETTINGS_PARENT[screen]
  const stepsToRoot = parent && SETTINGS_PARENT[parent] ? 2 : 1
  useBackHandler(parent ? () => onScreenChange(parent) : undefined, stepsToRoot)

  return (
    <section
      key={screen}
      ref={page}
      tabIndex={-1}
      aria-label={t(SETTINGS_TITLE_KEYS[screen])}
      className="m-page m-settings"
      onScroll={rememberScroll}
    >
      {screen === 'root' && (
        <SettingsRoot
          {...props}
          data={data}
          cameFrom={cameFrom}
          onVersionTap={() => setVersionTaps((taps) => taps + 1)}
        />
      )}
      {screen === 'chat' && <ChatSettingsScreen data={data} />}
      {screen === 'vault' && (
        <NotesSyncScreen
          data={data}
          cloudStorage={cloudStorage}
          recoveryUnlocked={versionTaps >= TAPS_TO_UNLOCK}
        />
      )}
      {screen === 'delete-account' && (
        <AccountDeletionScreen deletion={data.deletion} onScreenChange={onScreenChange} />
      )}
      {screen === 'delete-account-agreement' && (
        <AccountDeletionAgreement deletion={data.deletion} onScreenChange={onScreenChange} />
      )}
      <HostedScreen screen={screen} />
    </section>
  )
}

/** Settings that belong to other parts of the app. */
function HostedScreen({ screen }: { screen: SettingsScreenId }) {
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

const openHomeOf = ({ id, homeSessionId }: { id: string; homeSessionId: string }) => {
  const detail = { homeSessionId, orbelId: id }
  document.dispatchEvent(new CustomEvent(OPEN_CLOUD_HOME_EVENT, { detail }))
}

/** Whoever comes back to the first screen goes on where they left it, by touch and by keys. */
function useReturnToRoot(screen: SettingsScreenId) {
  const page = useRef<HTMLElement>(null)
  const rootScroll = useRef(0)
  const [cameFrom, setCameFrom] = useState<SettingsScreenId | null>(null)

  useEffect(() => {
    if (screen !== 'root') setCameFrom(screen)
  }, [screen])

  useLayoutEffect(() => {
    if (screen === 'root' && page.current) page.current.scrollTop = rootScroll.current
    // What led here is gone, and the focus with it: keys and screen readers go on from the new screen.
    if (document.activeElement === document.body) page.current?.focus({ preventScroll: true })
  }, [screen])

  const rememberScroll = ({ currentTarget }: UIEvent) => {
    if (screen === 'root') rootScroll.current = currentTarget.scrollTop
  }
  return { page, cameFrom, rememberScroll }
}
