/*
 * Puts the panel's sections together for the open chat. Cloud chats get the computer's screen,
 * jobs and server files; local ones, and the state without a chat, get written files and the
 * workspace folder. Links and written files are gathered from a chat that is held still while a
 * reply streams, whereas cloud files, jobs and the reply state are read live from the store.
 * Clicks go out through the openers passed in from above.
 */
import { useMemo } from 'react'
import { useAccountAuth } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import { ScreenPanelSection } from '@/computer/desktop-view/ScreenPanelSection'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { hostNameOf } from '@/foundation/values/host-name'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { CloudJobsSection } from '@/orbels/activity/CloudJobsSection'
import { collectWrittenFiles } from '@/talk/files/written-files'
import type { FileOpening } from '../files/file-opening'
import type { ChatScreen } from '../screen/chat-screen'
import { ownOrbelId } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type ChatScreenState, openTurn, shownChat } from '../state/chat-screen-state'
import { ChatOverview } from './ChatOverview'
import { CloudFiles } from './CloudFiles'
import { LocalWorkspaceSection, WrittenFilesSection } from './LocalFilesSections'
import { groupMessageLinks, LINK_GROUP_LABEL_KEYS, type LinkGroup } from './message-links'
import { PanelItem } from './PanelSection'
import { useWorkspaceFiles } from './use-workspace-files'

export interface PanelOpeners {
  files: Pick<FileOpening, 'openArtifact' | 'openWorkspaceItem' | 'openLinkViewer'>
  /** The cloud computer is shown over the app. */
  isDesktopOpen: boolean
  /** Shows a screen of it, or the first one. */
  onOpenDesktop: (screenId: string | null) => void
}

/**
 * One shared array, so that without a chat the memos below see the same value in each render and
 * don't run again.
 */
const NO_MESSAGES: SessionDetail['messages'] = []

interface PanelContentProps extends PanelOpeners {
  screen: ChatScreen
}

export function PanelContent({ screen, files, ...desktop }: PanelContentProps) {
  // Lags behind the store during a reply, so anything that must be current needs its own store
  // selector, as the cloud files have.
  const chat = useSettledChat(screen.core)
  const messages = chat?.messages ?? NO_MESSAGES
  // Works because the settled chat keeps its messages array between two moments; with the live
  // chat it would run at each change of the messages.
  const links = useMemo(() => groupMessageLinks(messages), [messages])
  const writtenFiles = useMemo(() => collectWrittenFiles(messages), [messages])
  /** Absent until the server has listed them. */
  const cloudFiles = useStore(screen.core.store, (state) => shownChat(state)?.workspaceArtifacts)
  // The result is dropped on purpose with void, as the rows expect a handler that returns nothing.
  const openFile = (path: string, isVault: boolean) => void files.openArtifact(path, isVault)

  return (
    <div className="m-chat-panel-body">
      {chat && (
        <ChatOverview
          screen={screen}
          chat={chat}
          fileCount={chat.cloudChat ? cloudFiles?.length : writtenFiles.length}
        />
      )}
      {chat?.cloudChat ? (
        <>
          <ChatDesktop key={`screen ${chat.id}`} screen={screen} chat={chat} {...desktop} />
          <ChatJobs screen={screen} chatId={chat.id} />
          {cloudFiles && (
            <CloudFiles
              key={chat.id}
              screen={screen}
              files={cloudFiles}
              onOpen={(file) => void files.openWorkspaceItem(file)}
            />
          )}
        </>
      ) : (
        <WrittenFilesSection files={writtenFiles} onOpen={openFile} />
      )}
      <LinksSections groups={links} onOpen={files.openLinkViewer} />
      {!chat?.cloudChat && <ChatWorkspace screen={screen} chat={chat} onOpen={openFile} />}
    </div>
  )
}

interface ChatDesktopProps extends Pick<PanelOpeners, 'isDesktopOpen' | 'onOpenDesktop'> {
  screen: ChatScreen
  chat: SessionDetail
}

function ChatDesktop({
  screen: { core, panel, orbels },
  chat,
  isDesktopOpen,
  onOpenDesktop,
}: ChatDesktopProps) {
  const auth = useAccountAuth()
  // Without an own orbel there is no screen to show, and the section is left out. The early return
  // has to stay below the hooks, which React needs in the same order in each render.
  const orbelId = ownOrbelId(chat, orbels)
  // An orbel takes a screen while it replies, and lets it go at the end.
  const isReplying = useStore(core.store, (state) => openTurn(state) !== undefined)
  if (!orbelId) return null
  return (
    <ScreenPanelSection
      auth={auth}
      orbelId={orbelId}
      onExpand={onOpenDesktop}
      paused={!panel.isOpen}
      fullViewOpen={isDesktopOpen}
      refreshKey={`${chat.messages.length} ${isReplying}`}
    />
  )
}

function ChatJobs({ screen: { core, panel }, chatId }: { screen: ChatScreen; chatId: string }) {
  const { client, store, messageRequests } = core
  // Read live and not from the settled chat, since jobs can change while no reply begins or ends.
  const activity = useStore(store, (state) => shownChat(state)?.cloudAgentActivity)
  // A failed poll is swallowed: the job request before it has already gone through and must not
  // look failed.
  const poll = () => client.pollCloudSession(chatId).catch(() => undefined)
  return (
    <CloudJobsSection
      running={activity?.backgroundJobs ?? []}
      recent={activity?.recentJobs ?? []}
      onOpenResult={(messageId) => {
        // Closed first, because the panel may lie over the conversation in which the message is to
        // be shown.
        panel.close()
        messageRequests.notify(messageId)
      }}
      onResume={async (jobId) => {
        // If this fails, the error reaches CloudJobsSection through the promise and no poll
        // follows.
        await client.resumeCloudSubagentJob(chatId, jobId)
        await poll()
      }}
      onControl={async (jobId, action) => {
        // As with resuming, the session is polled only after the request has succeeded.
        await client.controlCloudSubagentJob(chatId, jobId, action)
        await poll()
      }}
    />
  )
}

interface ChatWorkspaceProps {
  screen: ChatScreen
  chat: SessionDetail | null
  onOpen: (path: string, isVault: boolean) => void
}

function ChatWorkspace({ screen, chat, onOpen }: ChatWorkspaceProps) {
  // Lives in its own component, so the hook isn't mounted for cloud chats. It does run without a
  // chat, where chat is null and the section shows its note for that.
  const { files, loading } = useWorkspaceFiles(screen.core.client, chat)
  return (
    <LocalWorkspaceSection
      hasChat={chat !== null}
      entries={files}
      loading={loading}
      onOpen={onOpen}
    />
  )
}

/** The web pages that the replies name, by how they were found. */
function LinksSections({ groups, onOpen }: { groups: LinkGroup[]; onOpen: (url: string) => void }) {
  const { t } = useI18n()
  // Groups and rows appear in the order given; no groups means no sections.
  return groups.map(({ category, items }) => (
    <FoldingSection key={category} title={t(LINK_GROUP_LABEL_KEYS[category])} count={items.length}>
      {items.map(({ label, url }) => (
        <PanelItem
          key={url}
          label={label}
          detail={hostNameOf(url)}
          title={url}
          onClick={() => onOpen(url)}
        />
      ))}
    </FoldingSection>
  ))
}

/**
 * The open chat as it was when its last reply began or ended: what is gathered from all messages
 * must not be gathered again with every word.
 */
function useSettledChat({ store }: ChatScreenCore): SessionDetail | null {
  // A string, so two equal moments compare as equal although the state objects differ. It changes
  // when one of the parts listed in momentOf does.
  const moment = useStore(store, momentOf)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the moment stands for the chat at it
  return useMemo(() => shownChat(store.get()), [store, moment])
}

/**
 * Whatever should refresh the gathered links and files has to be part of this string. The text of
 * the messages is left out, so a growing reply doesn't change it by itself.
 */
function momentOf(state: ChatScreenState): string {
  const chat = shownChat(state)
  if (!chat) return ''
  const isReplying = openTurn(state) !== undefined
  // For a chat 'c1' the end of a reply can turn 'c1,7,Trip,12,true' into 'c1,7,Trip,12,false'. The
  // flag alone makes a new moment, even if the count and the other parts stay the same.
  return [chat.id, chat.updatedAt, chat.title, chat.messages.length, isReplying].join()
}
