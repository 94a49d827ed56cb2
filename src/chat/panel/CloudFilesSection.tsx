/*
 * Lists the files of a cloud chat, each with its kind, name, state and path. A click leads to the
 * pack viewer or to the file itself, depending on the path and on whether a pack handler was
 * passed in.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { canOpenCloudFile, cloudFileStateText, isOnItsWay } from '@/talk/files/cloud-file-state'
import { FileKindIcon } from '@/talk/files/FileKindIcon'
import { isPackIndexPath } from '@/talk/pack/pack-files'
import { workspaceFileName } from '@/vault/workspace/artifact-mirror-manifest'
import { PanelItem, PanelNote } from './PanelSection'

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
        // The label is the file's name, with ' …' added while it is on its way: 'plan.pdf' reads
        // 'plan.pdf …'. The id serves as key, not the path.
        const { id, path, downloadError } = file
        // Falsy for ordinary files and without onOpenPack. The click then falls back to onOpen,
        // and the row depends on canOpenCloudFile.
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
