import { useMemo } from 'react'
import { resolveSignedInMediaUrl } from '@/api/media/media-resolver'
import { useStore } from '@/foundation/state/store'
import type { Composer } from '@/talk/composer/use-composer'
import { reviewPacksByPath } from '@/talk/pack/files'
import type { PackHost } from '@/talk/pack/host'
import type { SidePanel } from '../panel/use-side-panel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

/** For the open chat, when it runs in the cloud: only there do agents hand over packs. */
export function useCloudPackHost(
  { client, store }: ChatScreenCore,
  { composer, panel }: { composer: Composer; panel: SidePanel },
): PackHost | undefined {
  const sessionId = useStore(store, (state) => {
    const chat = shownChat(state)
    return chat?.cloudChat ? chat.id : null
  })
  const jobs = useStore(store, (state) => shownChat(state)?.cloudAgentActivity?.recentJobs)
  const reviewJobs = useMemo(() => reviewPacksByPath(jobs ?? []), [jobs])
  if (!sessionId) return undefined

  return {
    sessionId,
    reviewJobs,
    loadText: (ref) => client.readCloudWorkspaceText(sessionId, ref),
    resolveMediaUrl: resolveSignedInMediaUrl,
    openFile: async ({ ref }) => client.openWebPreview(await resolveSignedInMediaUrl(ref)),
    postComments: (packDir, comments) => client.postCloudPackComments(sessionId, packDir, comments),

    async resumeJob(jobId, text) {
      await client.resumeCloudSubagentJob(sessionId, jobId, text)
      await client.pollCloudSession(sessionId).catch(() => undefined)
    },

    onDraft(text) {
      const draft = composer.store.get().draft.trimEnd()
      composer.store.set({ draft: draft ? `${draft}\n\n${text}` : text })
      panel.close()
      composer.openEdit()
    },

    onRefresh: () => void client.refreshCloudWorkspace(sessionId).catch(() => undefined),
  }
}
