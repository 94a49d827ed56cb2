import type { Translate } from '@/foundation/i18n/translate'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { isHtmlFile, isPresentationFile } from './file-types'

const STATE_KEYS = {
  pending: 'mobile.artifact.downloading',
  downloading: 'mobile.artifact.downloading',
  remote: 'panel.workspace',
  ready: 'panel.workspace',
  error: 'mobile.artifact.download_failed',
} as const

export const cloudFileStateText = ({ downloadState }: ArtifactMirrorItem, t: Translate) =>
  t(STATE_KEYS[downloadState])

export const isOnItsWay = ({ downloadState }: ArtifactMirrorItem) =>
  downloadState === 'downloading' || downloadState === 'pending'

/** From the server, or from this device once it is here. */
export const canOpenCloudFile = ({ downloadState, localPath }: ArtifactMirrorItem) =>
  downloadState === 'remote' || (downloadState === 'ready' && Boolean(localPath))

/** What a file is that a local chat wrote, or else where it lies. */
export function localFileKind(
  { path, isVault }: { path: string; isVault: boolean },
  t: Translate,
): string {
  if (isHtmlFile(path)) return 'HTML'
  if (isPresentationFile(path)) return 'PPT'
  return t(isVault ? 'nav.vault' : 'panel.workspace')
}
