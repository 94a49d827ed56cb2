import type { MobileClient } from '@/client/mobile-client'
import type { WorkspaceListEntry } from '@/client/sessions/session-workspace'
import { useLoad } from '@/foundation/async/use-load'

/** Folders first, then by path. */
const inListOrder = (a: WorkspaceListEntry, b: WorkspaceListEntry) =>
  Number(b.isDirectory) - Number(a.isDirectory) || a.path.localeCompare(b.path)

/** The files in the workspace of a local chat; null loads nothing, as while nobody looks at them. */
export function useWorkspaceFiles(
  client: MobileClient,
  sessionId: string | null,
): { files: WorkspaceListEntry[]; loading: boolean } {
  const listing = useLoad(sessionId, async () => {
    if (!sessionId) return []
    await client.ensureSessionWorkspace(sessionId)
    return (await client.listSessionWorkspace(sessionId)).toSorted(inListOrder)
  })
  return { files: listing.data ?? [], loading: listing.loading }
}
