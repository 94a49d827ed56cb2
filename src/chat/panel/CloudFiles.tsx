/*
 * Shows the packs and files of a cloud chat in the panel, and the viewer for one opened pack. Both
 * the pack list and the file list open a pack by setting the same index path, and closing the
 * viewer sets it back to null. Everything about packs depends on the host: without one, the pack
 * list and the viewer are left out, and pack index files are treated like other files.
 */
import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { canOpenCloudFile, cloudFileStateText, isOnItsWay } from '@/talk/files/cloud-file-state'
import { FileKindIcon } from '@/talk/files/FileKindIcon'
import { isPackIndexPath } from '@/talk/pack/files'
import { usePackHost } from '@/talk/pack/host'
import { PackPanelList, topLevelPackIndexes } from '@/talk/pack/PackPanelList'
import { PackViewer } from '@/talk/pack/viewer/PackViewer'
import { workspaceFileName } from '@/vault/workspace/artifact-mirror-manifest'
import { useCloudPackHost } from '../files/cloud-pack-host'
import type { ChatScreen } from '../screen/chat-screen'
import { PanelItem, PanelNote } from './PanelSection'

interface CloudFilesProps {
  screen: ChatScreen
  files: ArtifactMirrorItem[]
  onOpen: (file: ArtifactMirrorItem) => void
}

/** The packs of a cloud chat, and all its files. */
export function CloudFiles({ screen, files, onOpen }: CloudFilesProps) {
  const { t } = useI18n()
  // Can be absent, hence the checks below. The same host serves the list and the viewer.
  const host = usePackHost(useCloudPackHost(screen.core, screen))
  // The path of the index file of the open pack, or null when none is open.
  const [openPack, setOpenPack] = useState<string | null>(null)
  // Counts top-level packs, so one nested in another adds nothing; at 0 the section is left out.
  const packCount = topLevelPackIndexes(files).length
  return (
    <>
      {host && packCount > 0 && (
        <FoldingSection title={t('pack.panel_title')} count={packCount}>
          <PackPanelList host={host} artifacts={files} onOpen={setOpenPack} />
        </FoldingSection>
      )}
      <CloudFilesSection files={files} onOpen={onOpen} onOpenPack={host && setOpenPack} />
      {host && openPack && (
        <PackViewer
          host={host}
          indexPath={openPack}
          artifacts={files}
          onClose={() => setOpenPack(null)}
        />
      )}
    </>
  )
}

/**
 * onOpen takes the whole file, onOpenPack just the path of its index.
 */
interface CloudFilesSectionProps {
  files: ArtifactMirrorItem[]
  onOpen: (file: ArtifactMirrorItem) => void
  /** Given when the chat can show packs. */
  onOpenPack?: (indexPath: string) => void
}

/** The files of a chat that runs on the server. */
export function CloudFilesSection({ files, onOpen, onOpenPack }: CloudFilesSectionProps) {
  const { t } = useI18n()
  return (
    <FoldingSection title={t('panel.workspace')} count={files.length}>
      {files.length === 0 && <PanelNote>{t('mobile.chat_panel.cloud_workspace_empty')}</PanelNote>}
      {files.map((file) => {
        // A download error replaces the path as the row's title. The path itself stays readable in
        // the detail line.
        const { id, path, downloadError } = file
        // Holds the handler only when the file is a pack index and a handler was given. Such a row
        // stays enabled even when canOpenCloudFile refuses the file, because a click opens the
        // pack and not the file. Any other row is disabled when it can't be opened.
        const openPack = isPackIndexPath(path) && onOpenPack
        return (
          <PanelItem
            key={id}
            icon={<FileKindIcon path={path} />}
            label={workspaceFileName(path) + (isOnItsWay(file) ? ' …' : '')}
            detail={`${cloudFileStateText(file, t)} · ${path}`}
            title={downloadError || path}
            disabled={!openPack && !canOpenCloudFile(file)}
            onClick={() => (openPack ? openPack(path) : onOpen(file))}
          />
        )
      })}
    </FoldingSection>
  )
}
