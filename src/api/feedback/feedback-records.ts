import {
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'

export interface FeedbackAuthor {
  kind: string
  displayName: string | null
  avatarRef: string | null
  isAdmin: boolean
}

export interface FeedbackImage {
  id: string
  url: string
  mimeType: string
  sortOrder: number
}

/** What issues and replies have in common. */
interface FeedbackPost {
  id: string
  body: string
  isAnonymous: boolean
  createdAt: string
  author: FeedbackAuthor
  images: FeedbackImage[]
  /** Only while or after somebody looked at it. */
  review?: { status: 'pending' | 'approved' | 'flagged' | 'rejected' }
}

/** A bug report or a suggestion. */
export interface FeedbackIssue extends FeedbackPost {
  title: string
  type: 'bug' | 'suggestion'
  status: 'open' | 'in_progress' | 'resolved' | 'closed'
  isHidden: boolean
  updatedAt: string
  replyCount: number
}

export interface FeedbackIssueDetail extends FeedbackIssue {
  replies: FeedbackPost[]
  viewerIsAuthor: boolean
}

const DEFAULT_LIMITS = {
  issueMaxImages: 3,
  replyMaxImages: 1,
  feedLimit: 10,
  /** Pixels. */
  imageMaxEdge: 1920,
  imageMaxBytes: 2 * 1024 * 1024,
}

export type FeedbackLimits = typeof DEFAULT_LIMITS

export interface FeedbackFeed {
  success: boolean
  enabled: boolean
  items: FeedbackIssue[]
  limits: FeedbackLimits
}

/** Whether the account may give feedback; null when the answer doesn't say. */
export function normalizeFeedbackFlag(value: unknown): { enabled: boolean } | null {
  const enabled = asPlainObject(value)?.enabled
  return typeof enabled === 'boolean' ? { enabled } : null
}

export function normalizeFeedbackFeed(value: unknown, isAnswered: boolean): FeedbackFeed {
  const feed = asPlainObject(value)
  return {
    success: isAnswered && feed?.success !== false,
    enabled: feed?.enabled !== false,
    items: asList(feed?.items).flatMap((item) => normalizeFeedbackIssue(item) ?? []),
    limits: normalizeFeedbackLimits(feed?.limits),
  }
}

export function normalizeFeedbackLimits(value: unknown): FeedbackLimits {
  const limits = { ...DEFAULT_LIMITS }
  for (const name of Object.keys(limits) as (keyof FeedbackLimits)[]) {
    const limit = Math.floor(finiteNumber(asPlainObject(value)?.[name]) ?? 0)
    if (limit > 0) limits[name] = limit
  }
  return limits
}

export function normalizeFeedbackIssue(value: unknown): FeedbackIssue | null {
  const issue = asPlainObject(value)
  const post = issue && readPost(issue)
  const title = asText(issue?.title)
  const type = oneOf(issue?.type, ['bug', 'suggestion'])
  if (!post || title === undefined || !type) return null
  return {
    ...post,
    title,
    type,
    status: oneOf(issue.status, ['open', 'in_progress', 'resolved', 'closed']) ?? 'open',
    isHidden: issue.isHidden === true,
    updatedAt: asText(issue.updatedAt) ?? new Date().toISOString(),
    replyCount: finiteNumber(issue.replyCount) ?? 0,
  }
}

export function normalizeFeedbackIssueDetail(value: unknown): FeedbackIssueDetail | null {
  const issue = normalizeFeedbackIssue(value)
  const { replies, viewerIsAuthor } = asPlainObject(value) ?? {}
  return (
    issue && {
      ...issue,
      replies: asList(replies).flatMap((reply) => readPost(asPlainObject(reply) ?? {}) ?? []),
      viewerIsAuthor: viewerIsAuthor === true,
    }
  )
}

function readPost(post: JsonObject): FeedbackPost | null {
  const id = asText(post.id)
  const body = asText(post.body)
  if (id === undefined || body === undefined) return null
  const review = oneOf(asPlainObject(post.review)?.status, [
    'pending',
    'approved',
    'flagged',
    'rejected',
  ])
  return {
    id,
    body,
    isAnonymous: post.isAnonymous === true,
    createdAt: asText(post.createdAt) ?? new Date().toISOString(),
    author: readAuthor(asPlainObject(post.author)),
    images: asList(post.images).flatMap(readImage),
    review: review && { status: review },
  }
}

function readAuthor(author: JsonObject | undefined): FeedbackAuthor {
  return {
    kind: asText(author?.kind) ?? 'anonymous',
    displayName: asText(author?.displayName) ?? null,
    avatarRef: asText(author?.avatarRef) ?? null,
    isAdmin: author?.isAdmin === true,
  }
}

function readImage(value: unknown, position: number): FeedbackImage[] {
  const image = asPlainObject(value)
  const id = asText(image?.id)
  const url = asText(image?.url)
  if (id === undefined || url === undefined) return []
  const mimeType = asText(image?.mimeType) ?? 'image/jpeg'
  return [{ id, url, mimeType, sortOrder: finiteNumber(image?.sortOrder) ?? position }]
}
