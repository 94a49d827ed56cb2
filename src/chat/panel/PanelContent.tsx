import { useMemo } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/state/store'
import { CloudJobsSection } from '@/orbels/activity/CloudJobsSection'
import { collectWrittenFiles } from '@/talk/files/written-files'
import type { FileOpening } from '../files/file-opening'
import { useWorkspaceFiles } from '../files/use-workspace-files'
import type { ChatScreen } from '../screen/chat-screen'
import { shownChat } from '../state/chat-screen-state'
import { ChatOverview } from './ChatOverview'
import { CloudFiles } from './CloudFiles'
import { LinksSections } from './LinksSections'
import { LocalWorkspaceSection, WrittenFilesSection } from './LocalFilesSections'
import { groupMessageLinks } from './message-links'
import { useSettledChat } from './use-settled-chat'

export interface PanelOpeners {
  files: Pick<FileOpening, 'openArtifact' | 'openWorkspaceItem' | 'openLinkViewer'>
}

const NO_FILES: ArtifactMirrorItem[] = []
const NO_MESSAGES: SessionDetail['messages'] = []

interface PanelContentProps extends PanelOpeners {
  screen: ChatScreen
}

export function PanelContent({ screen, files }: PanelContentProps) {
  const chat = useSettledChat(screen.core)
  const messages = chat?.messages ?? NO_MESSAGES
  const links = useMemo(() => groupMessageLinks(messages), [messages])
  const writtenFiles = useMemo(() => collectWrittenFiles(messages), [messages])
  const cloudFiles = useStore(
    screen.core.store,
    (state) => shownChat(state)?.workspaceArtifacts ?? NO_FILES,
  )
  const openFile = (path: string, isVault: boolean) => void files.openArtifact(path, isVault)

  return (
    <div className="m-chat-panel-body">
      {chat && (
        <ChatOverview
          screen={screen}
          chat={chat}
          fileCount={chat.cloudChat ? cloudFiles.length : writtenFiles.length}
        />
      )}
      {chat?.cloudChat ? (
        <>
          <ChatJobs screen={screen} chatId={chat.id} />
          <CloudFiles
            key={chat.id}
            screen={screen}
            files={cloudFiles}
            onOpen={(file) => void files.openWorkspaceItem(file)}
          />
        </>
      ) : (
        <WrittenFilesSection files={writtenFiles} onOpen={openFile} />
      )}
      <LinksSections groups={links} onOpen={files.openLinkViewer} />
      {!chat?.cloudChat && <ChatWorkspace screen={screen} chat={chat} onOpen={openFile} />}
    </div>
  )
}

function ChatJobs({ screen: { core, panel }, chatId }: { screen: ChatScreen; chatId: string }) {
  const { client, store, messageRequests } = core
  const activity = useStore(store, (state) => shownChat(state)?.cloudAgentActivity)
  const poll = () => client.pollCloudSession(chatId).catch(() => undefined)
  return (
    <CloudJobsSection
      running={activity?.backgroundJobs ?? []}
      recent={activity?.recentJobs ?? []}
      onOpenResult={(messageId) => {
        panel.close()
        messageRequests.notify(messageId)
      }}
      onResume={async (jobId) => {
        await client.resumeCloudSubagentJob(chatId, jobId)
        await poll()
      }}
      onControl={async (jobId, action) => {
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
