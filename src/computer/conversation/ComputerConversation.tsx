import { useCallback } from 'react'
import type { AvatarState } from '@/api/media/avatar-state'
import { useStore } from '@/foundation/state/store'
import { FileFetchStatus } from '../files/FileFetchStatus'
import { WorkspaceFileModal } from '../files/WorkspaceFileModal'
import type { ComputerChat } from '../screen/computer-chat'
import { ComputerComposer } from './ComputerComposer'
import { ComputerMessageList } from './ComputerMessageList'
import { OfflineSheet, OfflineStatus } from './OfflineSheet'
import '../screen/computer-status.css'
import './conversation.css'

interface ComputerConversationProps {
  chat: ComputerChat
  accountLabel: string
  accountAvatar: AvatarState | null
  onSwitchLocal: () => void
}

/** An open session of the computer. */
export function ComputerConversation(props: ComputerConversationProps) {
  const { chat, accountLabel, accountAvatar, onSwitchLocal } = props
  const { store } = chat.core
  const sessionId = useStore(store, ({ view }) => view?.session.id)
  const isEditing = useStore(store, ({ edit }) => edit !== null)
  const isSheetOpen = useStore(store, (state) => state.isOfflineSheetOpen)
  const preview = useStore(chat.files.store, (state) => state.preview)
  const closeSheet = useCallback(() => store.set({ isOfflineSheetOpen: false }), [store])
  return (
    <section className="m-computer-conversation">
      <ComputerMessageList
        key={sessionId}
        chat={chat}
        accountLabel={accountLabel}
        accountAvatar={accountAvatar}
      />
      <div className="m-computer-foot">
        <div className="m-computer-floating">
          <OfflineStatus chat={chat} />
          <FileFetchStatus files={chat.files} />
        </div>
        {!isEditing && <ComputerComposer chat={chat} />}
      </div>
      {preview && <WorkspaceFileModal artifact={preview} onClose={chat.files.closePreview} />}
      {isSheetOpen && (
        <OfflineSheet
          chat={chat}
          accountLabel={accountLabel}
          onClose={closeSheet}
          onSwitchLocal={onSwitchLocal}
        />
      )}
    </section>
  )
}
