import { currentDeviceId } from '@/api/account/device-identity'
import { buildUpdateCheckUrl, normalizeUpdateCheck } from '@/api/account/update-policy'
import { nativeGetJson } from '@/api/http/native-http'
import { APP_VERSION } from '@/foundation/build-config'
import { mimeTypeForPath } from '@/foundation/values/file-kinds'
import { requireWebUrl } from '@/platform/app/outside-apps'
import { getHost } from '@/platform/host'
import { platformName } from '@/platform/platform-name'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { MobileClient } from '../mobile-client'

export interface OpenOutsideMembers {
  /** In the app's own browser where there is one. */
  openWebPreview(url: string): Promise<void>
  openExternal(url: string): Promise<void>
  openPresentation(path: string): Promise<void>
  openWorkspacePresentation(path: string): Promise<void>
  openVaultPresentation(path: string): Promise<void>
  openSessionPresentation(sessionId: string, path: string): Promise<void>
  openUpdateDownload(): Promise<void>
  /** A browser downloads the file instead. */
  _openFsFileWithSystemApp(store: VaultFileSystem, path: string, mimeType: string): Promise<void>
  _openLatestUpdateArtifact(): Promise<void>
}

export function openOutsideMembers(
  client: Pick<
    MobileClient,
    | 'baseUrl'
    | 'ensureSessionWorkspace'
    | 'syncManager'
    | 'workspaceFS'
    | '_resolveSessionWorkspacePath'
  >,
): OpenOutsideMembers {
  const openWebPreview = async (url: string) => getHost().outside.openInAppBrowser(url)

  async function openFile(store: VaultFileSystem, path: string, mimeType: string): Promise<void> {
    const file = path.replace(/^\/+/, '')
    if (!file) throw new Error('Invalid path.')
    await getHost().outside.openFile(store.vaultPath(file), mimeType)
  }

  const openWorkspacePresentation = async (path: string) =>
    openFile(client.workspaceFS, path, presentationType(path))

  async function openLatestUpdate(): Promise<void> {
    const device = { client: 'mobile', deviceId: currentDeviceId() }
    const query = { platform: platformName, version: APP_VERSION, ...device }
    const url = buildUpdateCheckUrl(client.baseUrl, query)
    const answer = await nativeGetJson(url, { Accept: 'application/json' })
    const { update } = normalizeUpdateCheck(answer.data)
    const target = update?.downloadUrl ?? update?.artifacts?.dmg
    if (target) await openWebPreview(target).catch(() => undefined)
  }

  return {
    openWebPreview,
    openExternal: async (url) => void window.open(requireWebUrl(url), '_blank', 'noopener'),
    openPresentation: openWorkspacePresentation,
    openWorkspacePresentation,
    openVaultPresentation: async (path) =>
      openFile(client.syncManager.vaultFS, path, presentationType(path)),

    async openSessionPresentation(sessionId, path) {
      const mimeType = presentationType(path)
      await client.ensureSessionWorkspace(sessionId)
      const file = client._resolveSessionWorkspacePath(sessionId, path)
      await openFile(client.workspaceFS, file, mimeType)
    },

    openUpdateDownload: openLatestUpdate,
    _openFsFileWithSystemApp: openFile,
    _openLatestUpdateArtifact: openLatestUpdate,
  }
}

function presentationType(path: string): string {
  const mimeType = mimeTypeForPath(path)
  if (mimeType && /\.pptx?$/i.test(path)) return mimeType
  throw new Error('Only PowerPoint files (.ppt / .pptx) can be opened this way.')
}
