import { useEffect, useRef } from 'react'
import type { WorkspaceListEntry } from '@/client/chat-actions/session-workspace'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { useLoad } from '@/foundation/async/use-load'

/** Folders first, then by path. */
const inListOrder = (a: WorkspaceListEntry, b: WorkspaceListEntry) =>
  Number(b.isDirectory) - Number(a.isDirectory) || a.path.localeCompare(b.path)

/** The files in the workspace of a local chat, listed again whenever the record is another one. */
export function useWorkspaceFiles(
  client: MobileClient,
  chat: SessionDetail | null,
): { files: WorkspaceListEntry[]; loading: boolean } {
  const { data, loading, reload } = useLoad(chat?.id ?? null, async () => {
    if (!chat) return []
    await client.ensureSessionWorkspace(chat.id)
    return (await client.listSessionWorkspace(chat.id)).toSorted(inListOrder)
  })
  const listed = useRef(chat)
  useEffect(() => {
    if (listed.current?.id === chat?.id && listed.current !== chat) void reload()
    listed.current = chat
  }, [chat, reload])
  return { files: data ?? [], loading }
}
