import { WebSocket } from 'ws'
import { createMemoryHost } from '@/platform/host.memory'
import { SyncManager } from '@/vault/sync/manager'
import { currentSyncHost } from '@/vault/wire/host'
import type { OrbelServer } from '../orbel-server'
import { signInTo } from '../test-server'

interface DeviceOptions {
  username: string
  deviceId: string
  /** Whether contents travel encrypted through sockets. */
  isPrivate?: boolean
}

/** The real sync of a new device whose notes are in memory, with a server that really runs. */
export async function startSyncDevice(
  server: OrbelServer,
  { username, deviceId, isPrivate = false }: DeviceOptions,
): Promise<SyncManager> {
  const device = new SyncManager('prod', {
    ...currentSyncHost(createMemoryHost()),
    openSocket: (url) => new WebSocket(url) as unknown as globalThis.WebSocket,
  })
  const { accessToken, webUrl } = await signInTo(server, { username, deviceId })
  device.vaultFS.setRootDir(`users/${username}/vault`)
  device.metadata.setAccount(username)
  device.configure({ accessToken, webUrl, env: 'prod' })
  device.updateSettings({ syncEnabled: true, privateSyncEnabled: isPrivate })
  return device
}
