import type { ChatMessage, CloudTranscriptCursor } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import type { CloudMessagesPage } from './cloud-chat-records'
import type { CloudTranscriptLoad } from './cloud-transcript'

/** Makes a local row of a server's, given the local row with the same id. */
type MapRow = (serverRow: ReceivedMessage, localRow?: ChatMessage) => ChatMessage

/**
 * The rows of a chat after a load. Pending rows, those that the user just sent or that a running
 * turn still writes, keep their content and stay even when the server does not have them yet.
 */
export function mergeCloudTranscriptChanges(
  localRows: ChatMessage[],
  load: CloudTranscriptLoad,
  mapRow: MapRow,
  pendingIds: ReadonlySet<string> = new Set(),
): ChatMessage[] {
  const localById = new Map(localRows.map((row) => [row.id, row]))
  const takeOver = (serverRow: ReceivedMessage): ChatMessage => {
    const local = localById.get(serverRow.id)
    const row = mapRow(serverRow, local)
    if (!local || !pendingIds.has(local.id)) return row
    return row.ordinal === undefined ? local : { ...local, ordinal: row.ordinal }
  }

  if (load.delta) {
    const { upserts, deletes } = load.delta
    if (upserts.length === 0 && deletes.length === 0) return localRows
    const rows = new Map(localById)
    for (const serverRow of upserts) rows.set(serverRow.id, takeOver(serverRow))
    for (const { id } of deletes) rows.delete(id)
    return sortByOrdinal([...rows.values()])
  }

  const rows = load.detail.messages.map(takeOver)
  const loadedIds = new Set(rows.map((row) => row.id))
  const missing = localRows.filter((row) => pendingIds.has(row.id) && !loadedIds.has(row.id))
  return missing.length > 0 ? sortByOrdinal([...rows, ...missing]) : rows
}

/** Rows without an ordinal, which the server does not have yet, come last. */
function sortByOrdinal(rows: ChatMessage[]): ChatMessage[] {
  const place = (row: ChatMessage) => row.ordinal ?? Number.MAX_SAFE_INTEGER
  return rows.sort((a, b) => place(a) - place(b))
}

export function prependOlderTranscriptPage(
  localRows: ChatMessage[],
  cursor: CloudTranscriptCursor,
  page: CloudMessagesPage,
  mapRow: MapRow,
): {
  rows: ChatMessage[]
  cursor: CloudTranscriptCursor
  /** The page is of an older revision than the rows held, which must be loaded again. */
  needsSync: boolean
} {
  const localIds = new Set(localRows.map((row) => row.id))
  const added = page.messages.filter((row) => !localIds.has(row.id)).map((row) => mapRow(row))
  return {
    rows: added.length > 0 ? sortByOrdinal([...added, ...localRows]) : localRows,
    cursor: {
      ...cursor,
      revision: Math.min(cursor.revision, page.revision),
      firstOrdinal:
        page.messages.length > 0
          ? Math.min(cursor.firstOrdinal, page.window.firstOrdinal)
          : cursor.firstOrdinal,
      hasOlder: page.window.hasOlder,
    },
    needsSync: page.revision < cursor.revision,
  }
}

/** Keeps about the newest `count` rows; the first one kept must have an ordinal to page from. */
export function trimTranscriptWindow(
  rows: ChatMessage[],
  cursor: CloudTranscriptCursor,
  count: number,
): { rows: ChatMessage[]; cursor: CloudTranscriptCursor } {
  if (rows.length <= count) return { rows, cursor }
  const newest = rows.slice(-count)
  const start = newest.findIndex((row) => row.ordinal !== undefined)
  const firstOrdinal = newest[start]?.ordinal
  if (firstOrdinal === undefined) return { rows, cursor }
  return { rows: newest.slice(start), cursor: { ...cursor, firstOrdinal, hasOlder: true } }
}
