import type { SessionSummary } from '@/client/chats/session-records'
import { PopoverLayer } from '@/foundation/dialogs/PopoverLayer'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ownTitle } from '@/foundation/records/own-title'
import { useStore } from '@/foundation/state/store'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArchive, IconCloud, IconPin, IconPlus } from '@/foundation/widgets/icons'
import type { ChatScreen } from '../screen/chat-screen'
import { SessionLight } from '../session-list/SessionLight'
import './drawer.css'
import { lastActiveAt } from '../session-list/task-list'
import { useDrawerPages } from './use-drawer-pages'

/** The chats over an open one, there as long as it is rendered. */
export function SessionsDrawer({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, home, shell } = screen
  const { tasks = [], archived, showArchived, startNewChat } = home

  return (
    <PopoverLayer
      level="viewer"
      className="m-drawer-layer"
      backdropClassName="m-scrim"
      onClose={() => core.go({ showSessions: false })}
    >
      <div
        role="dialog"
        aria-modal="true"
        aria-label={t('chat.sessions')}
        tabIndex={-1}
        className="m-drawer"
      >
        <header className="m-drawer-header">
          <button type="button" title={t('chat.sessions')} onClick={shell.onOpenFullSessionList}>
            {t(archived ? 'chat.archived' : 'chat.tasks')}
          </button>
          <IconButton
            label={t('chat.archived')}
            aria-pressed={archived}
            onClick={() => showArchived(!archived)}
          >
            <IconArchive size={20} />
          </IconButton>
          {!archived && (
            <IconButton label={t('chat.new')} onClick={startNewChat}>
              <IconPlus size={20} />
            </IconButton>
          )}
        </header>
        <DrawerList key={String(archived)} screen={screen} tasks={tasks} />
      </div>
    </PopoverLayer>
  )
}

function DrawerList({ screen, tasks }: { screen: ChatScreen; tasks: SessionSummary[] }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const { core, home } = screen
  const { shown, loading, body, onScroll } = useDrawerPages(tasks)
  const openId = useStore(core.store, (state) => state.selectedId)
  const emptyKey = home.archived ? 'chat.archived_empty_title' : 'chat.tasks.empty_local'
  const noteKey = home.retryTasks ? 'chat.network_error.body' : emptyKey

  return (
    <div ref={body} className="m-drawer-body" onScroll={onScroll}>
      {tasks.length === 0 && <p className="m-drawer-note">{t(noteKey)}</p>}
      {shown.map((session) => (
        <button
          key={session.id}
          type="button"
          className="m-drawer-row"
          aria-current={session.id === openId || undefined}
          onClick={() => home.sessionActions.open(session, 'drawer')}
        >
          {session.pinnedAt && <IconPin aria-label={t('chat.pinned')} />}
          {session.cloudChat && <IconCloud size={14} aria-label={t('chat.cloud_session')} />}
          <span className="m-drawer-title">{ownTitle(session.title) ?? t('chat.untitled')}</span>
          <span className="m-drawer-time">{format.relative(lastActiveAt(session))}</span>
          <SessionLight core={core} sessionId={session.id} />
        </button>
      ))}
      {shown.length < tasks.length && (
        <p className="m-drawer-note">{loading && t('chat.list.loading_more')}</p>
      )}
    </div>
  )
}
