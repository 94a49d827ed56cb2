import { setTimeout as delay } from 'node:timers/promises'
import type { SyncStatus } from '@/vault/status/facts'
import type { SyncManager } from '@/vault/sync/manager'
import type { OrbelServer } from '../../server/orbel-server'
import { startSyncDevice } from '../../server/sync/test-device'
import { startTestServer } from '../../server/test-server'
import type { Result } from './result'

const FEW = 100
const MANY = 600

/** What a note costs on its way to the server and to another device, when the vault is larger. */
export async function measureSync(): Promise<Result[]> {
  const few = await timeSync(FEW)
  const many = await timeSync(MANY)
  const growth = (part: 'up' | 'down') => many[part] / few[part] / (MANY / FEW)
  return [
    {
      what: 'Sending a note, with 600 instead of 100',
      measured: growth('up'),
      unit: '×',
      limit: 2,
    },
    { what: 'Receiving it', measured: growth('down'), unit: '×', limit: 2 },
  ]
}

async function timeSync(notes: number): Promise<{ up: number; down: number }> {
  const server = await startTestServer()
  const phone = await openDevice(server, 'phone')
  const tablet = await openDevice(server, 'tablet')
  try {
    for (let n = 0; n < notes; n++) {
      await phone.vaultFS.writeFileText(`Folder ${n % 20}/Note ${n}.md`, `Note ${n}\n`.repeat(100))
    }
    const up = await timed(() => phone.performSyncCycle())
    const down = await timed(() => tablet.performSyncCycle())
    const arrived = (await tablet.vaultFS.listFiles()).filter(({ isDirectory }) => !isDirectory)
    if (arrived.length < notes) throw new Error(`Only ${arrived.length} notes of ${notes} arrived.`)
    return { up, down }
  } finally {
    await Promise.all([phone.stop(), tablet.stop()])
    await server.stop()
  }
}

async function openDevice(server: OrbelServer, deviceId: string): Promise<SyncManager> {
  const device = await startSyncDevice(server, { username: 'demo', deviceId })
  // The first cycle begins by itself; only the measured ones follow.
  const isIdle = ({ state, stats }: SyncStatus) => state === 'idle' && stats.totalSyncCycles > 0
  while (!isIdle(device.getStatus())) await delay(20)
  return device
}

async function timed(act: () => Promise<void>): Promise<number> {
  const begin = performance.now()
  await act()
  return performance.now() - begin
}
