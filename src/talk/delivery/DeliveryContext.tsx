import { createContext, type ReactNode, useMemo } from 'react'
import type { MediaDisplayResolver } from '@/api/media/media-resolver'
import type { ShownImage } from '@/api/media/media-url-cache'
import { useLatest } from '@/foundation/async/use-latest'
import type { MessageImage, TurnArtifact } from '@/foundation/records/chat-records'
import {
  buildDeliveryArtifactIndex,
  type DeliveryArtifactIndex,
  type DeliverySnapshot,
} from '@/vault/workspace/delivery-resolution'
import { ChatImage } from '../images/ChatImage'
import { type PackHost, usePackHost } from '../pack/host'

/** A file that an agent handed over. */
export interface DeliveredFile {
  ref: string
  name: string
  /** What was linked: the file itself or an earlier revision. */
  artifact?: TurnArtifact | DeliverySnapshot
  /** The file as it is now. */
  workspaceFile?: TurnArtifact
}

type RenderImage = (image: MessageImage & ShownImage, alt: string) => ReactNode
type ResolveMediaUrl = (ref: string, options?: { fresh?: boolean }) => Promise<string>

/** The files of a chat, and how its texts show and open them. */
export interface DeliveredFiles {
  index: DeliveryArtifactIndex
  artifacts: TurnArtifact[]
  /** Until the files are listed, none can be said to be missing. */
  areListed: boolean
  resolver: MediaDisplayResolver | null
  renderImage: RenderImage
  openFile: (file: DeliveredFile) => Promise<void>
  resolveMediaUrl?: ResolveMediaUrl
  /** Where packs can be looked at. */
  packHost?: PackHost
}

/** Null where no files can be delivered, as in the chat with a computer. */
export const DeliveryContext = createContext<DeliveredFiles | null>(null)

/** Whether the message is still being written: a file that it names may yet come. */
export const DeliveryPendingContext = createContext(false)

const NO_ARTIFACTS: TurnArtifact[] = []

interface DeliveryContextProviderProps {
  artifacts?: TurnArtifact[]
  areListed?: boolean
  snapshots?: DeliverySnapshot[]
  resolver?: MediaDisplayResolver | null
  renderImage?: RenderImage
  onOpenFile: (file: DeliveredFile) => Promise<void>
  resolveMediaUrl?: ResolveMediaUrl
  pack?: PackHost
  children: ReactNode
}

export function DeliveryContextProvider({
  artifacts = NO_ARTIFACTS,
  areListed = true,
  snapshots,
  resolver = null,
  renderImage,
  onOpenFile,
  resolveMediaUrl,
  pack,
  children,
}: DeliveryContextProviderProps) {
  const packHost = usePackHost(pack)
  // Messages are not drawn again because the screen made new functions.
  const latest = useLatest({ renderImage, onOpenFile, resolveMediaUrl })
  const hasMediaUrls = resolveMediaUrl !== undefined

  const deliveries = useMemo<DeliveredFiles>(
    () => ({
      index: buildDeliveryArtifactIndex(artifacts, snapshots),
      artifacts,
      areListed,
      resolver,
      renderImage: (image, alt) =>
        latest.current.renderImage?.(image, alt) ?? (
          <ChatImage
            image={image}
            alt={alt}
            resolver={resolver}
            className="delivery-image"
            placeholderClassName="chat-image-placeholder delivery-image-placeholder"
          />
        ),
      openFile: async (file) => latest.current.onOpenFile(file),
      ...(hasMediaUrls && {
        resolveMediaUrl: async (ref, options) =>
          latest.current.resolveMediaUrl?.(ref, options) ?? '',
      }),
      ...(packHost && { packHost }),
    }),
    [artifacts, areListed, snapshots, resolver, hasMediaUrls, packHost, latest],
  )
  return <DeliveryContext value={deliveries}>{children}</DeliveryContext>
}

export const DeliveryPendingProvider = ({
  pending,
  children,
}: {
  pending: boolean
  children: ReactNode
}) => <DeliveryPendingContext value={pending}>{children}</DeliveryPendingContext>
