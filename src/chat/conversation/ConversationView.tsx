import { useStore } from '@/foundation/store'
import type { ChatScreen } from '../screen/chat-screen'
import { useMessageActions } from '../screen/message-actions'
import './conversation.css'
import { ConversationComposer } from './ConversationComposer'
import { ConversationMessages } from './ConversationMessages'

/** One chat, open on the screen, or the beginning of a new one. */
export function ConversationView({ screen }: { screen: ChatScreen }) {
  const { composer, core, editing, failedSends, panel, reply } = screen
  const selectedId = useStore(core.store, (state) => state.selectedId)
  const actions = useMessageActions(core, {
    openArtifact: () => {},
    openWorkspaceItem: () => {},
    openWikilink: (target) => core.props().onOpenVaultFile(target),
    openFile: (path, isVault) => isVault && core.props().onOpenVaultFile(path),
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
      <ConversationMessages
        key={selectedId}
        sessionId={selectedId}
        screen={screen}
        actions={actions}
      />
      <ConversationComposer screen={screen} />
    </section>
  )
}
