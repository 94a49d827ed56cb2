import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useBackHandler } from '@/foundation/layout/back-handlers'
import { AccountDeletionAgreement } from './AccountDeletionAgreement'
import { AccountDeletionScreen } from './AccountDeletionScreen'
import { ChatSettingsScreen } from './ChatSettingsScreen'
import { HostedScreen } from './HostedScreen'
import { NotesSyncScreen } from './NotesSyncScreen'
import { type MobileSettingsProps, SettingsRoot } from './SettingsRoot'
import { SETTINGS_PARENT, SETTINGS_TITLE_KEYS } from './settings-screens'
import { useReturnToRoot } from './use-return-to-root'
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
