import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { NetworkReachabilityMonitor } from '@/foundation/network/reachability'
import { useStore } from '@/foundation/state/store'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconDots, IconRefresh, IconWarning } from '@/foundation/widgets/icons'
import { MenuButton } from '@/foundation/widgets/MenuButton'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Toast } from '@/foundation/widgets/Toast'
import { miniprogLocale } from '../bridge/page-document'
import { notifyMiniprogShow } from '../bridge/show-event'
import type { MiniprogShortcut, MiniprogShortcutsApi } from '../links/shortcut-list'
import { shortcutMenuItems } from '../links/shortcut-menu'
import { useMiniprogServices } from '../miniprog-services'
import { RETRY_MS } from '../offline/cached-fetch'
import type { MiniprogHostKind, MiniprogTaskRun } from '../service/records'
import { SettingsTab } from '../settings/SettingsTab'
import { MiniprogTaskList } from '../tasks/TaskList'
import { type MiniprogTranslate, useMiniprogT } from '../texts/use-miniprog-t'
import { DebugTab, useProgramTests } from './DebugTab'
import type { MiniprogRunnerTab, OpenProgram } from './open-program'
import { PageStage } from './PageStage'
import { hasUpdate, isWorthALook } from './program-session'
import { TabPanel } from './TabPanel'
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
  networkStatus?: NetworkReachabilityMonitor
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
  const { client } = useMiniprogServices()
  const { session, screen, lists } = program
  const state = useStore(session.store, (state) => state)
  const { bundle, error, title } = state
  const tab = useStore(screen, (state) => state.tab)
  const isLedByPage = useStore(screen, (state) => state.isLedByPage)
  const toast = useStore(screen, (state) => state.toast)
  const isAsked = useStore(program.questions.store, ({ shown }) => shown !== null)
  const tasks = useStore(lists.store, (state) => state.tasks)
  const tests = useProgramTests(pkg)
  useNetworkOf(program, networkStatus)
  usePolling(() => program.refresh(), isWorthALook(state) ? RETRY_MS : null)

  const name = bundle?.manifest.name || title || pkg
  const openTaskChat = async ({ sessionId, goal }: MiniprogTaskRun) => {
    if (!sessionId) return
    try {
      if (!onOpenTaskChat) return await client.openTaskChat(sessionId)
      const title = `${name} · ${goal.slice(0, 40)}`
      await program.leaveForTask(() => onOpenTaskChat(sessionId, title))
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
    <MiniprogHeader
      title={error ? pkg : title || name}
      version={error ? undefined : bundle?.manifest.version}
      app={{ pkg, name }}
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
  const tabs: MiniprogRunnerTab[] = compact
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
        <TabPanel key={tab} label={t(`miniprog.panel.${tab}`)} isLedByPage={isLedByPage}>
          {tab === 'tasks' && (
            <MiniprogTaskList
              runs={tasks}
              onUpdate={(run) => lists.putTask(run)}
              onOpenChat={openTaskChat}
              inApp={onOpenTaskChat !== undefined}
              t={t}
            />
          )}
          {tab === 'debug' && <DebugTab tests={tests} screen={screen} t={t} />}
          {tab === 'settings' && (
            <SettingsTab pkg={pkg} program={program} onDeleted={leaveForGood} t={t} />
          )}
        </TabPanel>
      )}
      {/* A page must not write over what the user is asked. */}
      {toast && !isAsked && <Toast>{toast}</Toast>}
    </div>
  )
}

interface RunnerHeaderProps {
  title: string
  version?: string
  app: MiniprogShortcut
  onBack?: () => void
  onReload: () => void
  shortcuts?: MiniprogShortcutsApi
  onToast: (text: string) => void
  t: MiniprogTranslate
}

function MiniprogHeader({
  title,
  version,
  app,
  onBack,
  onReload,
  shortcuts,
  onToast,
  t,
}: RunnerHeaderProps) {
  return (
    <header className="m-runner-header">
      {onBack && (
        <IconButton label={t('miniprog.back')} onClick={onBack}>
          <IconChevronLeft size={22} />
        </IconButton>
      )}
      <h1 className="m-runner-title">
        <span>{title}</span>
        {version && <small>v{version}</small>}
      </h1>
      <IconButton label={t('miniprog.reload')} onClick={onReload}>
        <IconRefresh size={20} />
      </IconButton>
      {shortcuts && (
        <MenuButton
          label={t('miniprog.shortcut.more')}
          items={shortcutMenuItems(app, shortcuts, onToast, t)}
        >
          <IconDots size={20} />
        </MenuButton>
      )}
    </header>
  )
}

/** The one thing that the user should know about what they see. */
function RunnerBanner({ program, t }: { program: OpenProgram; t: MiniprogTranslate }) {
  const { dateTime } = useTimeFormat()
  const state = useStore(program.session.store, (session) => session)
  const { cachedAt } = state
  const isOffline = useStore(program.screen, (state) => state.isOffline)
  if (hasUpdate(state)) {
    return (
      <div className="m-runner-banner" role="status">
        <span>{t('miniprog.update_ready')}</span>
        <button
          type="button"
          className="m-button is-quiet is-small"
          onClick={() => program.session.applyUpdate()}
        >
          {t('miniprog.update_apply')}
        </button>
      </div>
    )
  }
  if (cachedAt === null && !isOffline) return null
  return (
    <div className="m-runner-banner" role="status">
      {cachedAt === null
        ? t('miniprog.offline')
        : t('miniprog.offline_cached', { time: dateTime(cachedAt) })}
    </div>
  )
}
