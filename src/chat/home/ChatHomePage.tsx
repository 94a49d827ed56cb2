import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconArchive, IconPlus } from '@/foundation/widgets/icons'
import type { ChatScreen } from '../screen/chat-screen'
import { EmptyTaskList } from './EmptyTaskList'
import { TaskList } from './TaskList'

/** Where the user lands: the orbels above, the chats below. */
export function ChatHomePage({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { tasks, archived, showArchived, startNewChat } = screen.home
  return (
    <div className="m-chat-home">
      <div className="m-home-heading">
        <h2>
          {t(archived ? 'chat.archived' : 'chat.tasks')}
          {tasks && <span className="m-home-count"> ({tasks.length})</span>}
        </h2>
        <button
          type="button"
          className="m-icon-button"
          aria-label={t('chat.archived')}
          aria-pressed={archived}
          onClick={() => showArchived(!archived)}
        >
          <IconArchive size={20} />
        </button>
        {!archived && (
          <button type="button" className="m-button is-small" onClick={startNewChat}>
            <IconPlus />
            {t('chat.new')}
          </button>
        )}
      </div>
      <div className="m-home-scroller">
        {tasks?.length === 0 && <EmptyTaskList archived={archived} onNewChat={startNewChat} />}
        {tasks && tasks.length > 0 && (
          <TaskList key={String(archived)} screen={screen} tasks={tasks} />
        )}
      </div>
    </div>
  )
}
