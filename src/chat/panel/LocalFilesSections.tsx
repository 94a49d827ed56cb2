/*
 * Lists the files of a local chat in two sections: those its replies wrote, and the content of its
 * folder. Both pass a path and a vault flag to the same kind of handler. Neither loads anything
 * itself; the files, the entries and the loading state come in as props.
 */
import type { WorkspaceListEntry } from '@/client/chat-actions/session-workspace'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { IconFolder } from '@/foundation/widgets/icons'
import { localFileKind } from '@/talk/files/cloud-file-state'
import { FileKindIcon } from '@/talk/files/FileKindIcon'
import type { WrittenFile } from '@/talk/files/written-files'
import { deliveryBaseName } from '@/vault/workspace/workspace-paths'
import { PanelItem, PanelNote } from './PanelSection'

/**
 * The flag says whether the path belongs to the vault; the workspace section passes false for its
 * files.
 */
type OpenFile = (path: string, isVault: boolean) => void

/** What the replies of a local chat wrote. */
export function WrittenFilesSection({ files, onOpen }: { files: WrittenFile[]; onOpen: OpenFile }) {
  // The row key joins the flag and the path, so the same path inside and outside the vault gives
  // two distinct rows.
  const { t } = useI18n()
  return (
    <FoldingSection title={t('panel.artifacts')} count={files.length}>
      {files.length === 0 && <PanelNote>{t('mobile.chat_panel.artifacts_empty')}</PanelNote>}
      {files.map((file) => (
        <PanelItem
          key={`${file.isVault} ${file.path}`}
          icon={<FileKindIcon path={file.path} isVault={file.isVault} />}
          label={file.label}
          detail={`${localFileKind(file, t)} · ${file.path}`}
          onClick={() => onOpen(file.path, file.isVault)}
        />
      ))}
    </FoldingSection>
  )
}

interface LocalWorkspaceSectionProps {
  hasChat: boolean
  entries: WorkspaceListEntry[]
  loading: boolean
  onOpen: OpenFile
}

/** The folder of a local chat. */
export function LocalWorkspaceSection({
  hasChat,
  entries,
  loading,
  onOpen,
}: LocalWorkspaceSectionProps) {
  const { t } = useI18n()
  // Folders are listed but not counted: two files and one folder show 2. Folder rows have no click
  // handler.
  const files = entries.filter(({ isDirectory }) => !isDirectory)
  // Entries that are already there stay visible with their count during a reload; the '…' appears
  // only when there is nothing to show yet.
  const isWaiting = loading && entries.length === 0
  // The order matters: a missing chat is named before loading, and loading before emptiness, so an
  // unfinished listing isn't called empty. With entries present the result is false, and no note
  // is drawn.
  const note = !hasChat
    ? t('mobile.chat_panel.workspace_no_chat')
    : isWaiting
      ? t('chat.list.loading_more')
      : entries.length === 0 && t('mobile.chat_panel.workspace_empty')
  return (
    <FoldingSection title={t('panel.workspace')} count={isWaiting ? '…' : files.length}>
      {note && <PanelNote>{note}</PanelNote>}
      {entries.map(({ path, isDirectory }) =>
        isDirectory ? (
          <PanelItem
            key={path}
            icon={<IconFolder size={18} />}
            label={path}
            detail={t('mobile.vault.folder')}
          />
        ) : (
          <PanelItem
            key={path}
            icon={<FileKindIcon path={path} />}
            label={deliveryBaseName(path)}
            detail={path}
            onClick={() => onOpen(path, false)}
          />
        ),
      )}
    </FoldingSection>
  )
}
