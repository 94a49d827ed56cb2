/*
 * Gathers what the top of the chat panel says about a chat and hands it to SessionOverview. Two
 * lookups run side by side: the orbel to display supplies name and face, while the one the chat
 * belongs to supplies activity, age and the link to its details. The presence is computed once
 * from the open turn, its running tools and a pending question, and is used for both the avatar
 * and the overview.
 */
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionDetail } from '@/client/chats/session-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconChatBubble, IconCloud } from '@/foundation/widgets/icons'
import { SessionOverview } from '@/orbels/activity/SessionOverview'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import { type FigurePresence, presenceFromChatState } from '@/orbels/faces/figure/figure-mood'
import type { ChatScreen } from '../screen/chat-screen'
import { displayOrbel, knownOrbel, orbelIdOfChat, ownOrbelId } from '../state/chat-orbel'
import { openTurn, shownChat } from '../state/chat-screen-state'
import { streamingAssistantId } from '../state/displayed-messages'
import { useAwaitsUser } from '../turns/pending-question'

interface ChatOverviewProps {
  screen: ChatScreen
  chat: SessionDetail
  /** Absent while it isn't known. */
  fileCount?: number
}

/** Whose chat it is and how that orbel is doing. */
export function ChatOverview({ screen, chat, fileCount }: ChatOverviewProps) {
  const { t } = useI18n()
  const { core, orbels, shell } = screen
  // May be undefined. The name then falls back to the chat's title and at last to 'Orbel', and an
  // icon replaces the avatar. A name of blanks falls through in the same way, as it is trimmed
  // first.
  const orbel = displayOrbel(chat, orbels)
  // Undefined for a chat without a known orbel, in which case no activity and no link to details
  // is passed on.
  const ownOrbel = knownOrbel(orbels, orbelIdOfChat(chat, orbels))
  const presence = useChatPresence(screen, chat, orbel)
  const jobCount = useStore(
    core.store,
    (state) => shownChat(state)?.cloudAgentActivity?.backgroundJobs?.length ?? 0,
  )

  // The clone badge goes before everything else. After it, a chat with an orbel gets no badge, and
  // the plain one is left for chats that have none.
  const isClone = chat.orbelRole === 'clone'
  const plainBadge = t(chat.cloudChat ? 'chat.cloud_session' : 'panel.overview.local_chat')
  const activity = ownOrbel?.memoryActivity
  return (
    <SessionOverview
      session={chat}
      name={orbel?.name.trim() || chat.title || 'Orbel'}
      avatar={
        orbel ? (
          <OrbelAvatar orbel={orbel} size={36} presence={presence} />
        ) : (
          <span className="m-panel-avatar">
            {chat.cloudChat ? <IconCloud size={18} /> : <IconChatBubble size={18} />}
          </span>
        )
      }
      badge={isClone ? t('orbels.clone.role_badge') : orbel ? undefined : plainBadge}
      presence={presence}
      statusLabel={activity ? t(`orbels.${activity}`) : undefined}
      details={jobCount > 0 ? [t('panel.overview.background_jobs', { count: jobCount })] : []}
      knownSince={ownOrbelId(chat, orbels) ? ownOrbel?.createdAt : undefined}
      artifactCount={fileCount}
      onOpenDetails={ownOrbel && (() => shell.onOpenOrbelDetails(ownOrbel.id))}
    />
  )
}

/** What the face of the open chat's orbel tells. */
function useChatPresence(
  { core }: ChatScreen,
  chat: SessionDetail,
  orbel: CloudOrbelRecord | undefined,
): FigurePresence {
  // Undefined when no reply is under way; that alone decides whether the face counts as streaming.
  const turn = useStore(core.store, openTurn)
  const toolsRunning = useStore(core.store, (state) => {
    const open = shownChat(state)
    // The reply is found by its id and not taken as the last message. Without an open chat or a
    // match, reply is undefined and the result is false.
    const replyId = open && streamingAssistantId(open, turn)
    const reply = open?.messages.findLast(({ id }) => id === replyId)
    // One running tool is enough. The comparison with true turns a missing tool list into false,
    // so the selector returns a plain boolean.
    return reply?.toolExecutions?.some(({ status }) => status === 'running') === true
  })
  return presenceFromChatState({
    streaming: turn !== undefined,
    toolsRunning,
    awaitingUser: useAwaitsUser(chat),
    resting: Boolean(orbel?.memoryActivity),
  })
}
