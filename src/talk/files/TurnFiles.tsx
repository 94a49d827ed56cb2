import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ArtifactMirrorItem, ChatMessage } from '@/foundation/records/chat-records'
import { Spinner } from '@/foundation/widgets/Spinner'
import { workspaceFileName } from '@/vault/workspace/artifact-mirror-manifest'
import type { MessageActions } from '../message/message-actions'
import { canOpenCloudFile, cloudFileStateText, isOnItsWay, localFileKind } from './cloud-file-state'
import { FileKindIcon } from './FileKindIcon'
import { isHtmlFile, isPresentationFile } from './file-types'
import { collectWrittenFiles } from './written-files'
import './turn-files.css'

const SHOWN_FILES = 4

interface TurnFilesProps {
  msg: ChatMessage
  isCloudSession: boolean
  cloudArts: ArtifactMirrorItem[]
  actions: MessageActions
}

/** The files that came of a reply. */
export const TurnFiles = ({ isCloudSession, ...props }: TurnFilesProps) =>
  isCloudSession ? <CloudFiles {...props} /> : <LocalFiles {...props} />

type FilesProps = Omit<TurnFilesProps, 'isCloudSession'>

function CloudFiles({ cloudArts, actions }: FilesProps) {
  const { t } = useI18n()
  if (cloudArts.length === 0) return null
  const more = cloudArts.length - SHOWN_FILES
  return (
    <div className="m-turn-files">
      {cloudArts.slice(0, SHOWN_FILES).map((item) => (
        <FileCard
          key={item.id}
          icon={isOnItsWay(item) ? <Spinner /> : <FileKindIcon path={item.path} />}
          title={workspaceFileName(item.path)}
          detail={cloudFileStateText(item, t)}
          disabled={!canOpenCloudFile(item)}
          onOpen={() => actions.openWorkspaceItem(item)}
        />
      ))}
      {more > 0 && (
        <p className="m-turn-files-more">{t('mobile.artifact.more_this_turn', { count: more })}</p>
      )}
      {cloudArts
        .filter(({ path }) => isPresentationFile(path))
        .map(({ id, path, downloadState, localPath }) => (
          <FileLink
            key={id}
            disabled={downloadState !== 'ready' || !localPath}
            onOpen={() => localPath && actions.openArtifact(localPath, false)}
          >
            {t('mobile.artifact.open_ppt', { name: workspaceFileName(path) })}
          </FileLink>
        ))}
    </div>
  )
}

function LocalFiles({ msg, actions }: FilesProps) {
  const { t } = useI18n()
  const files = collectWrittenFiles([msg])
  if (files.length === 0) return null

  return (
    <div className="m-turn-files">
      {files.slice(0, SHOWN_FILES).map(({ path, label, isVault }) => (
        <FileCard
          key={`${isVault} ${path}`}
          icon={<FileKindIcon path={path} isVault={isVault} />}
          title={label}
          detail={localFileKind({ path, isVault }, t)}
          onOpen={() => actions.openArtifact(path, isVault)}
        />
      ))}
      <FileLink onOpen={actions.showChatPanel}>
        {t('mobile.artifact.view_all', { count: files.length })}
      </FileLink>
      {files
        .filter(({ path }) => isHtmlFile(path) || isPresentationFile(path))
        .map(({ path, isVault }) => (
          <FileLink key={`${isVault} ${path}`} onOpen={() => actions.openArtifact(path, isVault)}>
            {t(isHtmlFile(path) ? 'mobile.artifact.open_in_browser' : 'mobile.artifact.open_ppt', {
              name: workspaceFileName(path),
            })}
          </FileLink>
        ))}
    </div>
  )
}

interface FileCardProps {
  icon: ReactNode
  title: string
  detail: string
  disabled?: boolean
  onOpen: () => void
}

const FileCard = ({ icon, title, detail, disabled, onOpen }: FileCardProps) => (
  <button type="button" className="m-turn-file" disabled={disabled} onClick={onOpen}>
    <span className="m-turn-file-icon">{icon}</span>
    <span className="m-turn-file-texts">
      <span className="m-turn-file-title">{title}</span>
      <span className="m-turn-file-detail">{detail}</span>
    </span>
  </button>
)

interface FileLinkProps {
  disabled?: boolean
  onOpen: () => void
  children: ReactNode
}

const FileLink = ({ disabled, onOpen, children }: FileLinkProps) => (
  <button type="button" className="m-turn-file-link" disabled={disabled} onClick={onOpen}>
    {children}
  </button>
)
