import { useStore } from '@/foundation/state/store'
import { ChatDeliveries } from '../files/ChatDeliveries'
import { FileLayers } from '../files/FileLayers'
import { useFileOpening } from '../files/use-file-opening'
import { ChatSidePanel } from '../panel/ChatSidePanel'
import { SessionsDrawer } from '../panel/SessionsDrawer'
import type { ChatScreen } from '../screen/chat-screen'
import { useMessageActions } from '../sending/use-message-actions'
import './conversation.css'
import { ConversationMessages } from '../message-list/ConversationMessages'
import { ConversationComposer } from './ConversationComposer'

/** One chat, open on the screen, or the beginning of a new one. */
export function ConversationView({ screen }: { screen: ChatScreen }) {
  const { composer, core, editing, failedSends, panel, reply } = screen
  const selectedId = useStore(core.store, (state) => state.selectedId)
  const files = useFileOpening(core)
  const actions = useMessageActions(core, {
    openArtifact: (...file) => void files.openArtifact(...file),
    openWorkspaceItem: (item) => void files.openWorkspaceItem(item),
    openWikilink: files.openWikilink,
    openFile: files.openFile,
    stopChat: () => void reply.stopCurrentChat(),
    startEdit: editing.startEdit,
    showChatPanel: panel.open,
    resendFailed: failedSends.resendFailed,
    deleteFailed: failedSends.deleteFailed,
    quoteMessage(quote) {
      core.store.set({ quote })
      composer.openEdit()
    },
  })
  return (
    <section className="m-conversation">
      <ChatDeliveries screen={screen} files={files}>
        <ConversationMessages
          key={selectedId}
          sessionId={selectedId}
          screen={screen}
          actions={actions}
        />
      </ChatDeliveries>
      <ConversationComposer screen={screen} />
      <ChatSidePanel screen={screen} files={files} />
      {screen.shell.showSessions && <SessionsDrawer screen={screen} />}
      <FileLayers files={files} />
    </section>
  )
}
