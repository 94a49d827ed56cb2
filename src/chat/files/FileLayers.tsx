import { useStore } from '@/foundation/state/store'
import { ArtifactPreviewModal } from './ArtifactPreviewModal'
import type { FileOpening } from './file-opening'
import { InAppLinkViewer } from './InAppLinkViewer'

/** The file and the web page that lie over the conversation, if any. */
export function FileLayers({ files }: { files: FileOpening }) {
  const { preview, linkViewer } = useStore(files.store, (state) => state)
  return (
    <>
      {preview && <ArtifactPreviewModal preview={preview} onClose={files.closePreview} />}
      {linkViewer && (
        <InAppLinkViewer
          viewer={linkViewer}
          onChange={(viewer) => files.store.set({ linkViewer: viewer })}
        />
      )}
    </>
  )
}
