import { requestAccount } from '@/api/account/account-request'
import { currentDeviceId } from '@/api/account/device-identity'
import { buildUpdateCheckUrl, normalizeUpdateCheck } from '@/api/account/update-policy'
import { APP_VERSION } from '@/foundation/build-config'
import { mimeTypeForPath } from '@/foundation/values/file-kinds'
import { getHost, requireWebUrl } from '@/platform/host'
import { platformName } from '@/platform/platform-name'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { Account } from '../account/account'
import { resolveSessionWorkspacePath } from '../chats/session-workspace-paths'
import type { Vault } from './vault'

export interface OpenOutsideMembers {
  /** In the app's own browser where there is one. */
  openWebPreview(url: string): Promise<void>
  openExternal(url: string): Promise<void>
  openPresentation(path: string): Promise<void>
  openWorkspacePresentation(path: string): Promise<void>
  openVaultPresentation(path: string): Promise<void>
  openSessionPresentation(sessionId: string, path: string): Promise<void>
  openUpdateDownload(): Promise<void>
}

/** With the system's app for it; a browser downloads the file instead. */
export async function openStoredFile(
  store: VaultFileSystem,
  path: string,
  mimeType: string,
): Promise<void> {
  const file = path.replace(/^\/+/, '')
  if (!file) throw new Error('Invalid path.')
  await getHost().outside.openFile(store.vaultPath(file), mimeType)
}

export function openOutsideMembers(
  account: Account,
  vault: Vault,
  workspaces: VaultFileSystem,
  ensureSessionWorkspace: (sessionId: string) => Promise<void>,
): OpenOutsideMembers {
  const openWebPreview = async (url: string) => getHost().outside.openInAppBrowser(url)

  const openWorkspacePresentation = async (path: string) =>
    openStoredFile(workspaces, path, presentationType(path))

  async function openLatestUpdate(): Promise<void> {
    const device = { client: 'mobile', deviceId: currentDeviceId() }
    const query = { platform: platformName, version: APP_VERSION, ...device }
    const url = buildUpdateCheckUrl(account.signInServerUrl(), query)
    const answer = await requestAccount({ url, headers: { Accept: 'application/json' } })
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
      openStoredFile(vault.files, path, presentationType(path)),

    async openSessionPresentation(sessionId, path) {
      const mimeType = presentationType(path)
      await ensureSessionWorkspace(sessionId)
      const file = resolveSessionWorkspacePath(sessionId, path)
      await openStoredFile(workspaces, file, mimeType)
    },

    openUpdateDownload: openLatestUpdate,
  }
}

function presentationType(path: string): string {
  const mimeType = mimeTypeForPath(path)
  if (mimeType && /\.pptx?$/i.test(path)) return mimeType
  throw new Error('Only PowerPoint files (.ppt / .pptx) can be opened this way.')
}
