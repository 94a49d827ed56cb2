/*
 * Lays out one scrolling page from what the chat home holds: the orbel catalog or its skeleton,
 * the heading of the chats, and below it the chats, a retry, a skeleton or an empty note. The page
 * owns the scrolling element, but useCatalogCollapse works on it through a ref and the scroll
 * handler, and TaskList gets the same ref. Switching to the archive runs showListStart before the
 * next paint and mounts a new TaskList.
 */
import { type Ref, useLayoutEffect } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArchive, IconChatBubble, IconPlus } from '@/foundation/widgets/icons'
import { NetworkError } from '@/foundation/widgets/NetworkError'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { useCatalogCollapse } from '@/talk/chat-list/use-catalog-collapse'
import type { ChatScreen } from '../screen/chat-screen'
import { TaskList } from '../session-list/TaskList'
import { ownOrbelId } from '../state/chat-orbel'
import { shownChat } from '../state/chat-screen-state'
import { OrbelCatalog } from './OrbelCatalog'
import type { ChatHome } from './use-chat-home'

/** Where the user lands: the orbels above, the chats below. */
export function ChatHomePage({ screen }: { screen: ChatScreen }) {
  const { home } = screen
  const { tasks, retryTasks, archived, startNewChat } = home
  // Null unless a conversation stands beside the home: where it covers the home, there is no entry
  // in sight to mark.
  const openOrbelId = useStore(screen.core.store, (state) =>
    screen.shell.beside && state.inChat ? ownOrbelId(shownChat(state), home.roster) : null,
  )
  const { scroller, catalog, listHeading, isCollapsed, toggle, showListStart, onScroll } =
    useCatalogCollapse()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the archive is another list
  useLayoutEffect(showListStart, [archived])
  // Absent tasks and an empty list are two cases. Without tasks comes the retry if the home offers
  // one, else the skeleton; with zero tasks comes the empty note. The catalog goes by
  // roster.loaded instead, and is left out where cloud chat cannot be used. The key turns from
  // 'false' to 'true' with the archive, so React drops the old TaskList and its local state
  // instead of reusing them.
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
  // An empty list still gets its count, (0), because an empty array is truthy; only absent tasks
  // hide it. The archive button asks for the opposite of what is shown, and aria-pressed tells
  // screen readers which of the two that is. The button for a new chat stays mounted in the
  // archive and only gets another class.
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

/** Keeps the place of the orbels, so that nothing moves below the finger when they arrive. */
function CatalogSkeleton() {
  const { t } = useI18n()
  // The heading is real text, as it does not depend on the orbels. The tiles are hidden from
  // screen readers, for they hold nothing to read.
  return (
    <>
      <div className="m-home-heading">
        <h2>{t('orbels.heading')}</h2>
      </div>
      <div className="m-orbel-catalog is-grid" aria-hidden="true">
        {['a', 'b', 'c'].map((key) => (
          <span key={key} className="m-orbel-entry m-orbel-tile">
            <span className="m-skeleton-face" />
          </span>
        ))}
      </div>
    </>
  )
}

/** Stands for chats that a new device still has to hear of. */
const TaskListSkeleton = () => (
  <div aria-hidden="true">
    {['a', 'b', 'c', 'd', 'e'].map((key) => (
      <div key={key} className="m-session-row">
        <span className="m-skeleton-face" />
        <span className="m-skeleton-line" />
        <span className="m-skeleton-line" />
      </div>
    ))}
  </div>
)

function EmptyTaskList({ archived, onNewChat }: { archived: boolean; onNewChat: () => void }) {
  const { t } = useI18n()
  // No action here, in keeping with the heading, where the button for a new chat is away as well.
  if (archived) {
    return (
      <Placeholder icon={<IconArchive size={24} />} title={t('chat.archived_empty_title')}>
        {t('chat.archived_empty_body')}
      </Placeholder>
    )
  }
  return (
    <Placeholder
      icon={<IconChatBubble size={24} />}
      title={t('chat.tasks.empty_title')}
      action={
        <button type="button" className="m-button is-primary" onClick={onNewChat}>
          <IconPlus />
          {t('chat.new')}
        </button>
      }
    >
      {t('chat.tasks.empty_local')}
    </Placeholder>
  )
}
