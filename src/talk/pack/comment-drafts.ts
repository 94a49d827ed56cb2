import { createStore, type Store } from '@/foundation/state/store'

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

export function packReviewOf(sessionId: string, dir: string): Store<PackReview> {
  const key = `${sessionId}:${dir}`
  const known = packReviewDrafts.get(key)
  if (known) return known
  const review = createStore<PackReview>({ drafts: [], text: '', untold: '' })
  packReviewDrafts.set(key, review)
  return review
}

/** Null for a blank text. */
export function makeCommentDraft(text: string, file: string | undefined): PackCommentDraft | null {
  const written = text.trim()
  if (!written) return null
  return { id: ++packReviewDraftSeq, ...(file && { file }), text: written }
}
