/*
 * Puts one chat on the screen: its messages, the composer, the side panel and the layers that open
 * above them. The handlers for files, editing, failed sends and quotes are gathered into one
 * actions object, which the message list receives. One useFileOpening result serves the
 * deliveries, the side panel, the file layers and those actions, so a file opened from any of them
 * goes through the same state. The desktop viewer is held here because both the messages and the
 * side panel can open it.
 */
import { useState } from 'react'
import { useAccountAuth } from '@/client/ClientProvider'
import {
  DesktopViewerDialog,
  type DesktopViewing,
} from '@/computer/desktop-view/DesktopViewerDialog'
import { useStore } from '@/foundation/state/store'
import { ChatDeliveries } from '../files/ChatDeliveries'
import { FileLayers } from '../files/FileLayers'
import { useFileOpening } from '../files/file-opening'
import { ChatSidePanel } from '../panel/ChatSidePanel'
import { SessionsDrawer } from '../panel/SessionsDrawer'
import type { ChatScreen } from '../screen/chat-screen'
import { useMessageActions } from '../sending/use-message-actions'
import { ownOrbelId } from '../state/chat-orbel'
import { shownChat } from '../state/chat-screen-state'
import './conversation.css'
import { ConversationMessages } from '../message-list/ConversationMessages'
import { ConversationComposer } from './ConversationComposer'

/** One chat, open on the screen, or the beginning of a new one. */
export function ConversationView({ screen }: { screen: ChatScreen }) {
  const { composer, core, editing, failedSends, panel, reply } = screen
  const selectedId = useStore(core.store, (state) => state.selectedId)
  const showsSessions = useStore(core.store, (state) => state.showSessions)
  const files = useFileOpening(core)
  // Derived inside the selector, so the id follows a change of the shown chat as well as of the
  // orbels on the screen.
  const orbelId = useStore(core.store, (state) => ownOrbelId(shownChat(state), screen.orbels))
  const auth = useAccountAuth()
  // Null means that the viewer is closed. Otherwise the object is spread into the dialog as props,
  // so what is set here reaches it unchanged.
  const [desktop, setDesktop] = useState<DesktopViewing | null>(null)
  // void drops the results of the calls below, so whoever triggers one of these actions cannot
  // wait for it or see it fail.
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
    // The quote is put into the store before the composer opens, so it is already there when the
    // composer appears.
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
          onOpenDesktop={(screenId) => setDesktop({ screenId, defaultControl: true })}
        />
      </ChatDeliveries>
      <ConversationComposer screen={screen} />
      <ChatSidePanel
        screen={screen}
        files={files}
        isDesktopOpen={desktop !== null}
        onOpenDesktop={(screenId) => setDesktop({ screenId })}
      />
      {showsSessions && <SessionsDrawer screen={screen} />}
      <FileLayers files={files} />
      {desktop && (
        <DesktopViewerDialog
          auth={auth}
          orbelId={orbelId}
          {...desktop}
          onClose={() => setDesktop(null)}
        />
      )}
    </section>
  )
}
