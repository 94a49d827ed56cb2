import { memo, useMemo } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useClient } from '@/client/ClientProvider'
import type { SessionSummary } from '@/client/chats/session-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ownTitle } from '@/foundation/records/own-title'
import { IconChatBubble, IconCloud, IconPin } from '@/foundation/widgets/icons'
import { SwipeReveal } from '@/foundation/widgets/SwipeReveal'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { SessionLight } from './SessionLight'
import type { SessionActions } from './session-actions'
import { sessionPreviewText } from './session-preview'

interface SessionListRowProps {
  core: ChatScreenCore
  session: SessionSummary
  /** Whose chat it is, if an orbel's. */
  orbel?: CloudOrbelRecord
  /** When it last changed, as shown. */
  time: string
  selected: boolean
  actions: SessionActions
  actionsOpen: boolean
  /** At most one row shows its actions; null closes them. */
  showActionsOf: (sessionId: string | null) => void
}

/** One chat of the list; behind it lie what can be done with it. */
export const SessionListRow = memo(function SessionListRow({
  core,
  session,
  orbel,
  time,
  selected,
  actions,
  actionsOpen,
  showActionsOf,
}: SessionListRowProps) {
  const { t } = useI18n()
  const { id, title, pinnedAt, archivedAt, cloudChat, hasUnread } = session
  const client = useClient()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the record is another one after each change of the chat
  const preview = useMemo(
    () => sessionPreviewText(client.getSessionSync(id), session, t),
    [client, session, t],
  )
  const isUnread = Boolean(hasUnread) && !selected

  return (
    <SwipeReveal
      open={actionsOpen}
      onOpenChange={(open) => showActionsOf(open ? id : null)}
      openOnLongPress
      actions={[
        {
          key: 'pin',
          tone: 'pin',
          label: t(pinnedAt ? 'chat.action.unpin' : 'chat.action.pin'),
          onClick: () => actions.togglePinned(session),
        },
        {
          key: 'archive',
          tone: 'archive',
          label: t(archivedAt ? 'chat.action.unarchive' : 'chat.action.archive'),
          onClick: () => actions.toggleArchived(session),
        },
        {
          key: 'delete',
          tone: 'delete',
          label: t('chat.action.delete'),
          onClick: () => actions.remove(session),
        },
      ]}
    >
      <button
        type="button"
        className={`m-session-row ${isUnread ? 'is-unread' : ''}`}
        aria-current={selected || undefined}
        onClick={() => {
          showActionsOf(null)
          actions.open(session, 'session-list')
        }}
      >
        {orbel ? (
          <OrbelAvatar orbel={orbel} size={40} />
        ) : (
          <span className="m-session-kind">
            {cloudChat ? <IconCloud size={20} /> : <IconChatBubble size={20} />}
          </span>
        )}
        <span className="m-session-line">
          <span className="m-session-title">{ownTitle(title) ?? t('chat.untitled')}</span>
          <span className="m-session-time">
            {pinnedAt && <IconPin aria-label={t('chat.pinned')} />}
            {time}
          </span>
        </span>
        <span className="m-session-line">
          <span className="m-session-preview">{preview}</span>
          {isUnread ? (
            <span role="img" className="m-unread-dot" aria-label={t('chat.unread')} />
          ) : (
            <SessionLight core={core} sessionId={id} />
          )}
        </span>
      </button>
    </SwipeReveal>
  )
})
