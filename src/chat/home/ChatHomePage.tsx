import { type Ref, useLayoutEffect } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArchive, IconPlus } from '@/foundation/widgets/icons'
import { useCatalogCollapse } from '@/talk/chat-list/use-catalog-collapse'
import { NetworkError } from '../message-list/NetworkError'
import type { ChatScreen } from '../screen/chat-screen'
import { EmptyTaskList } from '../session-list/EmptyTaskList'
import { TaskList } from '../session-list/TaskList'
import { ownOrbelId } from '../state/chat-orbel'
import { shownChat } from '../state/chat-screen-state'
import { CatalogSkeleton, TaskListSkeleton } from './HomeSkeletons'
import { OrbelCatalog } from './OrbelCatalog'
import type { ChatHome } from './use-chat-home'

/** Where the user lands: the orbels above, the chats below. */
export function ChatHomePage({ screen }: { screen: ChatScreen }) {
  const { home } = screen
  const { tasks, retryTasks, archived, startNewChat } = home
  const openOrbelId = useStore(screen.core.store, (state) =>
    screen.shell.beside && state.inChat ? ownOrbelId(shownChat(state), home.roster) : null,
  )
  const { scroller, catalog, listHeading, isCollapsed, toggle, showListStart, onScroll } =
    useCatalogCollapse()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the archive is another list
  useLayoutEffect(showListStart, [archived])
  return (
    <div ref={scroller} className="m-chat-home" onScroll={onScroll}>
      {screen.core.client.canUseCloudChat() &&
        (home.roster.loaded ? (
          <OrbelCatalog
            home={home}
            selectedId={openOrbelId}
            list={catalog}
            isCollapsed={isCollapsed}
            onToggle={toggle}
          />
        ) : (
          <CatalogSkeleton />
        ))}
      <TaskHeading ref={listHeading} home={home} />
      {!tasks && (retryTasks ? <NetworkError onRetry={retryTasks} /> : <TaskListSkeleton />)}
      {tasks?.length === 0 && <EmptyTaskList archived={archived} onNewChat={startNewChat} />}
      {tasks && tasks.length > 0 && (
        <TaskList key={String(archived)} screen={screen} tasks={tasks} scroller={scroller} />
      )}
    </div>
  )
}

function TaskHeading({ home, ref }: { home: ChatHome; ref: Ref<HTMLDivElement> }) {
  const { t } = useI18n()
  const { tasks, archived, showArchived, startNewChat } = home
  return (
    <div ref={ref} className="m-home-heading is-last">
      <h2>
        {t(archived ? 'chat.archived' : 'chat.tasks')}{' '}
        {tasks && <span className="m-home-count">({tasks.length})</span>}
      </h2>
      <IconButton
        label={t('chat.archived')}
        aria-pressed={archived}
        onClick={() => showArchived(!archived)}
      >
        <IconArchive size={20} />
      </IconButton>
      <button
        type="button"
        className={`m-button is-small ${archived ? 'is-away' : ''}`}
        onClick={startNewChat}
      >
        <IconPlus />
        {t('chat.new')}
      </button>
    </div>
  )
}
