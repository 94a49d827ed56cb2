import { useMemo } from 'react'
import { resolveSignedInMediaUrl } from '@/api/media/media-resolver'
import { useStore } from '@/foundation/store'
import { type ReviewPackRef, reviewPacksByPath } from '@/notes/packs/pack-files'
import type { Composer } from '../composer/use-composer'
import { type ChatScreenCore, shownChat } from '../screen/chat-screen-core'
import type { SidePanel } from '../screen/use-side-panel'

/** What packs need of the chat whose files they are. */
export interface PackHost {
  sessionId: string
  /** By pack folder: the jobs that wait for the user to look at it. */
  reviewJobs: ReadonlyMap<string, ReviewPackRef>
  loadText: (ref: string) => Promise<string>
  resolveMediaUrl: (ref: string, options?: { fresh?: boolean }) => Promise<string>
  /** Opens what the viewer can't show. */
  openFile?: (file: { ref: string }) => Promise<void>
  /** Gives the text that was added to the pack's comments. */
  postComments?: (
    packDir: string,
    comments: { file?: string; text: string }[],
  ) => Promise<{ appended?: string }>
  resumeJob?: (jobId: string, text: string) => Promise<void>
  /** Puts text into the message that the user writes. */
  onDraft?: (text: string) => void
  /** The files may have changed. */
  onRefresh?: () => void
}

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
