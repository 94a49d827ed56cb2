import type { ReactNode } from 'react'
import { getMediaDisplayResolver, resolveSignedInMediaUrl } from '@/api/media/media-resolver'
import { useStore } from '@/foundation/state/store'
import { DeliveryContextProvider } from '@/talk/delivery/DeliveryContext'
import { renderChatImage } from '@/talk/images/ChatImageThumb'
import type { ChatScreen } from '../screen/chat-screen'
import { shownChat } from '../state/chat-screen-state'
import { useCloudPackHost } from './cloud-pack-host'
import type { FileOpening } from './file-opening'

interface ChatDeliveriesProps {
  screen: Pick<ChatScreen, 'core' | 'composer' | 'panel'>
  files: FileOpening
  /** The messages of the open chat. */
  children: ReactNode
}

/** Lets the messages show and open the files that the agent of a cloud chat hands over. */
export function ChatDeliveries({ screen, files, children }: ChatDeliveriesProps) {
  const { core } = screen
  const pack = useCloudPackHost(core, screen)
  const artifacts = useStore(core.store, (state) => shownChat(state)?.workspaceArtifacts)
  const isCloud = useStore(core.store, (state) => shownChat(state)?.cloudChat === true)
  const snapshots = useStore(core.store, (state) => shownChat(state)?.workspaceSnapshots)
  return (
    <DeliveryContextProvider
      artifacts={artifacts}
      areListed={!isCloud || artifacts !== undefined}
      snapshots={snapshots}
      resolver={getMediaDisplayResolver()}
      renderImage={renderChatImage}
      onOpenFile={files.openDeliveryFile}
      resolveMediaUrl={resolveSignedInMediaUrl}
      pack={pack}
    >
      {children}
    </DeliveryContextProvider>
  )
}
