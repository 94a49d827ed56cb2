import type { Translate } from '@/foundation/i18n/translate'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'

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
