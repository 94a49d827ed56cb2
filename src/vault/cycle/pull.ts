import { currentDeviceId } from '@/api/account/device-identity'
import { refusalText } from '../wire/errors'
import { DEFAULT_VAULT_ID, type RemoteChange, type SyncStateReply } from '../wire/messages'
import { resolveSyncCursorAfterPull, SYNC_STATE_PAGE_LIMIT } from './rules/cursor-rules'
import type { SyncRun } from './run'

const MAX_PAGES = 50

export interface RemotePull {
  changes: RemoteChange[]
  /** From where the next pull goes on. */
  cursor: number
  /** There is more behind the cursor. */
  truncated: boolean
  /** Files that the server holds; 0 when it does not say. */
  remoteFileCount: number
  lastReply: SyncStateReply | undefined
}

/** Reads the server's change feed from `since` on, page by page. */
export async function pullRemoteChanges(
  run: SyncRun,
  since: number,
  heard?: Readonly<Record<string, number>>,
): Promise<RemotePull> {
  const { activity } = run.board
  const changes: RemoteChange[] = []
  let cursor = since
  let truncated = true
  let reply: SyncStateReply | undefined
  let remoteFileCount = 0
  activity.report({ phase: 'pulling', index: 0, total: 0 }, true)

  for (let page = 1; truncated && page <= MAX_PAGES; page += 1) {
    reply = await requestPage(run, cursor, heard)
    remoteFileCount = reply.storage?.fileCount ?? remoteFileCount
    for (const change of reply.changes) changes.push(change)
    const next = resolveSyncCursorAfterPull({
      previousSyncSeq: cursor,
      responseSyncSeq: reply.syncSeq,
      changes: reply.changes,
      limit: SYNC_STATE_PAGE_LIMIT,
    })
    activity.report({ phase: 'pulling', index: page, total: 0 })
    const isStuck = next.truncated && next.cursor <= cursor
    ;({ cursor, truncated } = next)
    if (!isStuck) continue
    console.warn('[sync] sync_state page stuck')
    break
  }
  return { changes, cursor, truncated, remoteFileCount, lastReply: reply }
}

async function requestPage(
  { ask, channel }: SyncRun,
  since: number,
  heard: Readonly<Record<string, number>> | undefined,
): Promise<SyncStateReply> {
  const request = {
    since,
    heard,
    limit: SYNC_STATE_PAGE_LIMIT,
    vaultId: DEFAULT_VAULT_ID,
    deviceId: currentDeviceId(),
    privacy: channel.dataProtocol === 'ws',
  }
  const reply = await ask('sync_state', request)
  if (reply.status === undefined || reply.status === 200) return reply
  throw new Error(refusalText('sync_state returned status', reply))
}
