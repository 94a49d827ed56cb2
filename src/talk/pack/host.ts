import { useMemo } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import type { ReviewPackRef } from './files'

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

const OPTIONAL_MEMBERS = ['openFile', 'postComments', 'resumeJob', 'onDraft', 'onRefresh'] as const

type OptionalMember = (typeof OPTIONAL_MEMBERS)[number]

interface HostFacts {
  sessionId: string
  reviewJobs: [string, ReviewPackRef][]
  offers: OptionalMember[]
}

/**
 * The same host, which changes only when something about it does: the screen makes new functions
 * with every render, and all messages with a pack would be drawn again.
 */
export function usePackHost(host: PackHost | undefined): PackHost | undefined {
  const latest = useLatest(host)
  const facts = host && {
    sessionId: host.sessionId,
    reviewJobs: [...host.reviewJobs],
    offers: OPTIONAL_MEMBERS.filter((name) => host[name]),
  }
  const known = facts && JSON.stringify(facts satisfies HostFacts)

  return useMemo(() => {
    if (known === undefined) return undefined
    const { sessionId, reviewJobs, offers }: HostFacts = JSON.parse(known)
    const current = () => {
      if (!latest.current) throw new Error('The chat of this pack is not open any more.')
      return latest.current
    }
    const optional: Required<Pick<PackHost, OptionalMember>> = {
      openFile: async (file) => current().openFile?.(file),
      postComments: async (...args) => (await current().postComments?.(...args)) ?? {},
      resumeJob: async (...args) => current().resumeJob?.(...args),
      onDraft: (text) => current().onDraft?.(text),
      onRefresh: () => current().onRefresh?.(),
    }
    return {
      sessionId,
      reviewJobs: new Map(reviewJobs),
      loadText: async (ref) => current().loadText(ref),
      resolveMediaUrl: async (...args) => current().resolveMediaUrl(...args),
      ...Object.fromEntries(offers.map((name) => [name, optional[name]])),
    }
  }, [known, latest])
}
