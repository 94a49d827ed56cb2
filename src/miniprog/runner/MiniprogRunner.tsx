import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { ReachabilityMonitor } from '@/foundation/network/reachability'
import { useStore } from '@/foundation/state/store'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Toast } from '@/foundation/widgets/Toast'
import { miniprogLocale } from '../bridge/page-document'
import { notifyMiniprogShow } from '../bridge/show-event'
import type { MiniprogShortcutsApi } from '../links/shortcut-list'
import { MiniprogClient } from '../service/miniprog-client'
import type { MiniprogHostKind, MiniprogTaskRun } from '../service/records'
import { SettingsTab } from '../settings/SettingsTab'
import { MiniprogTaskList } from '../tasks/TaskList'
import { type MiniprogTranslate, useMiniprogT } from '../texts/use-miniprog-t'
import { DebugTab } from './DebugTab'
import type { OpenProgram, RunnerTab } from './open-program'
import { PageStage } from './PageStage'
import { RunnerBanner } from './RunnerBanner'
import { RunnerHeader } from './RunnerHeader'
import { useNetworkOf, useOpenProgram } from './use-open-program'
import { useUserTimeZone } from './use-user-time-zone'
import './runner.css'

interface MiniprogRunnerProps {
  pkg: string
  onBack: () => void
  host?: MiniprogHostKind
  /** The page and the other tabs share one place. */
  compact?: boolean
  /** The way back is elsewhere on the screen. */
  hideBack?: boolean
  /** Shows the conversation of a task in the app. */
  onOpenTaskChat?: (serverSessionId: string, title: string) => Promise<void>
  networkStatus?: ReachabilityMonitor
  shortcuts?: MiniprogShortcutsApi
}

/** One mini program: its page in a frame of its own, and around it what the user can see and set. */
export function MiniprogRunner(props: MiniprogRunnerProps) {
  const { pkg, onBack, host = 'desktop', compact = false } = props
  const t = useMiniprogT()
  const { locale } = useI18n()
  const zone = useUserTimeZone()
  const program = useOpenProgram({
    pkg,
    host,
    compact,
    facts: { t, locale: miniprogLocale(locale.resolved), zone, onBack },
  })
  return (
    program && <RunnerScreen {...props} host={host} compact={compact} program={program} t={t} />
  )
}

type RunnerScreenProps = MiniprogRunnerProps & {
  host: MiniprogHostKind
  compact: boolean
  program: OpenProgram
  t: MiniprogTranslate
}

function RunnerScreen({
  pkg,
  onBack,
  host,
  compact,
  hideBack = false,
  onOpenTaskChat,
  networkStatus,
  shortcuts,
  program,
  t,
}: RunnerScreenProps) {
  const { session, screen, lists } = program
  const { bundle, error, title } = useStore(session.store, (state) => state)
  const { tab, toast } = useStore(screen, (state) => state)
  const tasks = useStore(lists.store, (state) => state.tasks)
  useNetworkOf(program, networkStatus)

  const name = bundle?.manifest.name || pkg
  const openTaskChat = async ({ sessionId, goal }: MiniprogTaskRun) => {
    if (!sessionId) return
    try {
      if (!onOpenTaskChat) return await MiniprogClient.openTaskChat(sessionId)
      program.leaveForTask()
      await onOpenTaskChat(sessionId, `${name} · ${goal.slice(0, 40)}`)
    } catch (reason) {
      program.toast(failureText(t, reason))
    }
  }
  const leaveForGood = (isOpen: boolean) => {
    if (shortcuts?.isShortcut(pkg)) shortcuts.onToggleShortcut({ pkg, name })
    if (isOpen) onBack()
    // The list may be on screen by now, and still have it.
    else notifyMiniprogShow()
  }
  const header = (
    <RunnerHeader
      title={error ? pkg : title || name}
      version={error ? undefined : bundle?.manifest.version}
      app={{ pkg, name: bundle?.manifest.name || title || pkg }}
      onBack={hideBack ? undefined : onBack}
      onReload={() => program.reload()}
      shortcuts={error ? undefined : shortcuts}
      onToast={program.toast}
      t={t}
    />
  )

  if (error) {
    return (
      <div className="m-runner">
        {header}
        <Placeholder
          icon={<IconWarning size={26} />}
          action={
            <button type="button" className="m-button" onClick={() => program.reload()}>
              {t('miniprog.retry')}
            </button>
          }
        >
          {error}
        </Placeholder>
      </div>
    )
  }

  const showsPage = !compact || tab === 'app'
  const tabs: RunnerTab[] = compact
    ? ['app', 'tasks', 'debug', 'settings']
    : ['tasks', 'debug', 'settings']
  return (
    <div className={`m-runner ${compact ? 'is-compact' : ''}`}>
      {header}
      <RunnerBanner program={program} t={t} />
      <div className="m-runner-tabs" role="tablist" aria-label={name}>
        {tabs.map((id) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={tab === id}
            onClick={() => program.chooseTab(id)}
          >
            {t(`miniprog.panel.${id}`)}
          </button>
        ))}
      </div>
      <PageStage program={program} host={host} name={name} isHidden={!showsPage} t={t} />
      {tab !== 'app' && (
        <div className="m-runner-side" role="tabpanel" aria-label={t(`miniprog.panel.${tab}`)}>
          {tab === 'tasks' && (
            <MiniprogTaskList
              runs={tasks}
              onUpdate={(run) => lists.putTask(run)}
              onOpenChat={openTaskChat}
              inApp={onOpenTaskChat !== undefined}
              t={t}
            />
          )}
          {tab === 'debug' && <DebugTab pkg={pkg} screen={screen} t={t} />}
          {tab === 'settings' && (
            <SettingsTab pkg={pkg} host={host} program={program} onDeleted={leaveForGood} t={t} />
          )}
        </div>
      )}
      {toast && <Toast>{toast}</Toast>}
    </div>
  )
}
