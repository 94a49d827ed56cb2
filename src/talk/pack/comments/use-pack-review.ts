import { useState } from 'react'
import { flushSync } from 'react-dom'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { createStore, type Store, useStore } from '@/foundation/state/store'
import { PACK_COMMENTS_FILE, type ReviewPackRef } from '../files'
import type { PackHost } from '../host'

interface PackReviewOptions {
  host: PackHost
  dir: string
  title: string
  /** What the next comment is about; absent for the whole pack. */
  file: string | undefined
  reviewJob: ReviewPackRef | undefined
  onClose: () => void
}

/** The user's comments on a pack: written, saved, and handed to who is to act on them. */
export function usePackReview({ host, dir, title, file, reviewJob, onClose }: PackReviewOptions) {
  const { t } = useI18n()
  const review = packReviewOf(host.sessionId, dir)
  const drafts = useStore(review, (state) => state.drafts)
  const text = useStore(review, (state) => state.text)
  const [notice, setNotice] = useState<string | null>(null)
  const path = `${dir}/${PACK_COMMENTS_FILE}`

  /** Saves all that is written, also what still stands in the text field. */
  async function post(): Promise<number> {
    const last = makeCommentDraft(text, file)
    const comments = last ? [...drafts, last] : drafts
    if (!host.postComments || comments.length === 0) return 0
    const { appended = '' } = await host.postComments(
      dir,
      comments.map(({ file, text }) => ({ ...(file && { file }), text })),
    )
    // The pack may have been opened again meanwhile, and more been written.
    review.set((now) => ({
      drafts: now.drafts.filter((draft) => !drafts.includes(draft)),
      text: now.text === text ? '' : now.text,
      untold: [now.untold, appended].filter(Boolean).join('\n'),
    }))
    return comments.length
  }

  const sending = useAction(async (target: 'file' | 'reader') => {
    setNotice(null)
    const count = await post()
    if (target === 'file') {
      if (count > 0) setNotice(t('pack.comment_saved'))
      return
    }
    if (reviewJob && host.resumeJob) {
      const { untold } = review.get()
      const message = untold
        ? t('pack.review_note', { path, comments: untold })
        : t('pack.review_note_empty', { path })
      await host.resumeJob(reviewJob.jobId, message)
      setNotice(t('pack.review_resumed'))
    } else {
      // The message can only be written on once nothing lies over it.
      flushSync(onClose)
      host.onDraft?.(t('pack.handoff_draft', { title, count, path }))
    }
    review.set({ untold: '' })
  })

  const isEmpty = drafts.length === 0 && !text.trim()
  return {
    drafts,
    text,
    setText: (text: string) => review.set({ text }),
    add() {
      const draft = makeCommentDraft(text, file)
      if (!draft || sending.busy) return
      review.set((state) => ({ drafts: [...state.drafts, draft], text: '' }))
      setNotice(null)
      sending.reset()
    },
    remove: (id: number) =>
      review.set((state) => ({ drafts: state.drafts.filter((draft) => draft.id !== id) })),
    save: () => void sending.run('file'),
    handOn: () => void sending.run('reader'),
    isBusy: sending.busy,
    isEmpty,
    notice: sending.error === null ? notice : t('pack.comment_failed', { error: sending.error }),
  }
}

interface PackCommentDraft {
  id: number
  /** Relative to the pack's folder; absent when it is about the whole pack. */
  file?: string
  text: string
}

/** What the user has written on a pack and what has become of it. */
interface PackReview {
  drafts: PackCommentDraft[]
  /** What still stands in the text field. */
  text: string
  /** Saved, but nobody was told of it yet. */
  untold: string
}

/** By chat and pack, so that a closed viewer loses nothing. */
const packReviewDrafts = new Map<string, Store<PackReview>>()

let packReviewDraftSeq = 0

function packReviewOf(sessionId: string, dir: string): Store<PackReview> {
  const key = `${sessionId}:${dir}`
  const known = packReviewDrafts.get(key)
  if (known) return known
  const review = createStore<PackReview>({ drafts: [], text: '', untold: '' })
  packReviewDrafts.set(key, review)
  return review
}

/** Null for a blank text. */
function makeCommentDraft(text: string, file: string | undefined): PackCommentDraft | null {
  const written = text.trim()
  if (!written) return null
  return { id: ++packReviewDraftSeq, ...(file && { file }), text: written }
}
