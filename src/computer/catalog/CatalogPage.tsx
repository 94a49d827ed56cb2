import { type Ref, useLayoutEffect, useMemo, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconChatBubble, IconPin, IconPlus } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Spinner } from '@/foundation/widgets/Spinner'
import { LongChatList } from '@/talk/chat-list/LongChatList'
import { useCatalogCollapse } from '@/talk/chat-list/use-catalog-collapse'
import { COMPUTER_TEXTS } from '../computer-texts'
import { OfflineStatus } from '../conversation/OfflineSheet'
import type { HarnessCatalog, HarnessSessionSummary } from '../link/harness-records'
import type { ComputerChat } from '../screen/computer-chat'
import { computerErrorText } from '../session/failure-texts'
import { groupChatsOf, orbelsOf, tasksOf } from './catalog-lists'
import { OrbelSection } from './OrbelSection'
import '@/talk/chat-list/chat-list.css'
import '../screen/computer-status.css'
import './catalog.css'

const MINUTE_MS = 60_000

interface CatalogPageProps {
  chat: ComputerChat
  /** A task is open above it. */
  isCovered: boolean
}

/**
 * What a computer has: its orbels and groups above, its tasks below. Whoever comes back from one of
 * them goes on where they left the list.
 */
export function CatalogPage({ chat, isCovered }: CatalogPageProps) {
  const catalog = useStore(chat.core.store, (state) => state.catalog)
  return (
    catalog && (
      <Catalog key={catalog.hostDeviceId} chat={chat} catalog={catalog} isCovered={isCovered} />
    )
  )
}

function Catalog({ chat, catalog, isCovered }: CatalogPageProps & { catalog: HarnessCatalog }) {
  const { t } = useI18n()
  const { store } = chat.core
  const errorText = useStore(store, (state) => state.errorText)
  const isReconnecting = useStore(
    store,
    ({ losses, linkStatus, isAbandoned }) => losses > 0 && linkStatus !== 'online' && !isAbandoned,
  )
  const {
    scroller,
    catalog: section,
    listHeading,
    isCollapsed,
    toggle,
    onScroll,
  } = useCatalogCollapse()
  const tasks = useMemo(() => tasksOf(catalog), [catalog])
  const groups = useMemo(() => groupChatsOf(catalog), [catalog])
  const orbels = useMemo(() => orbelsOf(catalog), [catalog])
  const hasNothing = tasks.length + orbels.length + groups.length === 0
  useReturningFocus(isCovered)

  return (
    <div className="m-computer-home" inert={isCovered}>
      <div ref={scroller} className="m-chat-home" onScroll={onScroll}>
        {errorText && (
          <p role="alert" className="m-computer-error">
            {computerErrorText(errorText)}
          </p>
        )}
        <OrbelSection
          chat={chat}
          catalog={catalog}
          groups={groups}
          orbels={orbels}
          list={section}
          isCollapsed={isCollapsed}
          onToggle={toggle}
        />
        <TaskHeading ref={listHeading} chat={chat} count={tasks.length} />
        {hasNothing && (
          <Placeholder
            icon={<IconChatBubble size={26} />}
            title={t('chat.tasks.empty_title')}
            action={
              <button
                type="button"
                className="m-button is-primary"
                onClick={() => void chat.create()}
              >
                {t('chat.new')}
              </button>
            }
          >
            {t('chat.tasks.empty_computer')}
          </Placeholder>
        )}
        {tasks.length === 0 && !hasNothing && (
          <p className="m-computer-note">{t('chat.tasks.empty')}</p>
        )}
        <LongChatList chats={tasks} scroller={scroller}>
          {(piece) => <TaskRows tasks={piece} onOpen={chat.open} />}
        </LongChatList>
      </div>
      {isReconnecting ? (
        <div role="status" className="m-computer-status">
          <Spinner />
          {COMPUTER_TEXTS.connecting}
          <button type="button" className="m-button is-small is-quiet" onClick={chat.giveUp}>
            {COMPUTER_TEXTS.cancel}
          </button>
        </div>
      ) : (
        <OfflineStatus chat={chat} />
      )}
    </div>
  )
}

/** The keys and screen readers go on from the task that was left. */
function useReturningFocus(isCovered: boolean): void {
  const focused = useRef<Element>(null)
  useLayoutEffect(() => {
    if (isCovered) return
    const { current } = focused
    const isLost = document.activeElement === document.body
    if (isLost && current instanceof HTMLElement) current.focus({ preventScroll: true })
    return () => {
      focused.current = document.activeElement
    }
  }, [isCovered])
}

interface TaskHeadingProps {
  chat: ComputerChat
  count: number
  ref: Ref<HTMLDivElement>
}

function TaskHeading({ chat, count, ref }: TaskHeadingProps) {
  const { t } = useI18n()
  const isCreating = useStore(chat.core.store, (state) => state.isCreating)
  return (
    <div ref={ref} className="m-home-heading is-last">
      <h2>
        {t('chat.tasks')} <span className="m-home-count">({count})</span>
      </h2>
      <button
        type="button"
        className="m-button is-small"
        disabled={isCreating}
        onClick={() => void chat.create()}
      >
        <IconPlus />
        {t('chat.new')}
      </button>
    </div>
  )
}

interface TaskRowsProps {
  tasks: HarnessSessionSummary[]
  onOpen: (sessionId: string, title: string) => void
}

function TaskRows({ tasks, onOpen }: TaskRowsProps) {
  const { t } = useI18n()
  const { relative } = useTimeFormat()
  const now = useNow(MINUTE_MS)
  const stateOf = ({ occupancy, messageCount: count = 0 }: HarnessSessionSummary) => {
    if (occupancy.state === 'running') return t('chat.replying')
    return count > 0 ? t('chat.message_count', { count }) : t('chat.tasks.no_messages')
  }
  return tasks.map((task) => {
    const title = task.title || t('chat.untitled')
    return (
      <li key={task.id}>
        <button type="button" className="m-session-row" onClick={() => onOpen(task.id, title)}>
          <span className="m-session-kind">
            <IconChatBubble size={20} />
          </span>
          <span className="m-session-line">
            <span className="m-session-title">{title}</span>
            <span className="m-session-time">
              {task.isPinned && <IconPin aria-label={t('chat.pinned')} />}
              {relative(task.updatedAt, now)}
            </span>
          </span>
          <span className="m-session-line">
            <span className="m-session-preview">{stateOf(task)}</span>
            {task.occupancy.state === 'running' && <span className="m-session-light is-running" />}
          </span>
        </button>
      </li>
    )
  })
}
