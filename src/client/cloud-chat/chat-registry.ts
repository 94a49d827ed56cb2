import type { CloudSessionSummary } from '@/api/chat/cloud-chat-records'
import { collectSessionIds, dedupeCloudSessions } from '@/api/chat/cloud-session-identity'
import { listCloudSessions } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { markChatProgress, type RunningTurns } from '../turns/running-turns'
import type { ChatSync } from './chat-sync'
import type { CloudDeletions } from './cloud-deletions'
import type { GoneChats } from './gone-chats'
import type { ServerListing } from './server-listing'
import { sessionOfListing, updateFromListing } from './server-marks'
import type { TranscriptMemory } from './transcript-memory'

/** A listing younger than this is fresh. */
const CLOUD_REGISTRY_TTL_MS = 30_000

/** How long a list rests that somebody asks for again and again: hundreds of chats take many requests. */
const REST_FOR_EACH_PAGE_MS = 5_000

/** A chat made so recently may not be listed yet. */
const PRUNE_GRACE_MS = 5 * 60_000

/** Nobody has so many chats: a server that names more pages is wrong. */
const MAX_PAGES = 400

/** The list of cloud chats, as the server has it. */
export interface ChatRegistry {
  /**
   * Lists the account's chats when the last listing is too old; `force` always lists anew. False when
   * the server did not give all of them.
   */
  ensureFresh(force?: boolean): Promise<boolean>
  /** For whoever asks every few seconds: lists anew, a long list less often. False while it rests. */
  keepFresh(): Promise<boolean>
  /** Merges records of one and the same server chat. */
  mergeDuplicates(): void
  /** Takes up the turns that ran when the app was last in use. */
  resumeTurns(force?: boolean): Promise<void>
  /** Marks a chat whose reply streamed in as being in step with the server. Never rejects. */
  markStreamed(chat: ChatSession): Promise<void>
  /** When chats were last recovered from the server, and how many. */
  lastRecovery(): { recoveredFromServerAt: string | null; lastRecoveredCount: number }
}

interface ChatRegistryParts {
  account: Account
  chats: ChatBook
  turns: RunningTurns
  memory: TranscriptMemory
  listing: ServerListing
  deletions: CloudDeletions
  gone: Pick<GoneChats, 'remove'>
  sync: ChatSync
}

export function chatRegistry(parts: ChatRegistryParts): ChatRegistry {
  const { account, chats, turns, memory, listing, deletions, gone, sync } = parts
  /** When all chats were last listed, for which account, and in how many requests. */
  let listed = { at: 0, epoch: 0, pages: 0 }
  let underWay: Promise<void> | undefined
  let recoveredFromServerAt: string | null = null
  let lastRecoveredCount = 0
  /** The chats that the last listing lacked. */
  let missedIds = new Set<string>()

  function mergeDuplicates(): void {
    const { replacements } = dedupeCloudSessions(chats.all())
    if (replacements.size === 0) return
    for (const [removedId, keeperId] of replacements) {
      const wasRunning = turns.isRunning(removedId)
      if (memory.focusedId === removedId) memory.focusedId = keeperId
      chats.remove(removedId)
      if (!wasRunning) continue
      turns.enterCloud(keeperId)
      void sync.refresh(keeperId)
    }
    console.info(
      `[Sessions] deduped ${replacements.size} local cloud session(s) sharing a remote id`,
    )
  }

  /**
   * Takes over what a page of the listing says; gives the number of chats that were new. Those
   * deleted while it was read stay deleted.
   */
  function takePage(page: CloudSessionSummary[], knownIds: Set<string>): number {
    const records = recordsByServerId(chats.all())
    let recovered = 0
    for (const summary of page) {
      listing.record(summary)
      const chat = records.get(summary.id)
      if (chat) chats.change(chat, () => updateFromListing(chat, summary))
      else if (!knownIds.has(summary.id)) {
        chats.add(sessionOfListing(summary))
        recovered += 1
      }
    }
    return recovered
  }

  /**
   * Between two pages a chat can slip through, as when another before it is deleted meanwhile: then
   * only one that is missing again is gone.
   */
  function pruneUnlisted(listedIds: Set<string>, pages: number): void {
    const unlisted = chats.all().filter((chat) => isPrunable(chat, listedIds, listing))
    const missing = unlisted.filter(({ id }) => pages === 1 || missedIds.has(id))
    missedIds = new Set(unlisted.map(({ id }) => id))
    for (const chat of missing) gone.remove(chat)
    if (missing.length > 0) {
      console.info(`[Sessions] pruned ${missing.length} local cloud session(s) missing on server`)
    }
  }

  function recordRecovery(count: number): void {
    if (count === 0) return
    recoveredFromServerAt = new Date().toISOString()
    lastRecoveredCount = count
    console.info(`[Sessions] recovered ${count} cloud session(s) from server`)
  }

  function refreshFocusedChat(): void {
    const chat = chats.get(memory.focusedId ?? '')
    const isAtRest = chat?.cloudChat && chat.serverSessionId && !turns.isRunning(chat.id)
    if (isAtRest && listing.isAhead(chat)) void sync.refresh(chat.id)
  }

  async function syncWithListing(auth: CloudAuth): Promise<void> {
    const { epoch } = account
    await chats.whenLoaded()
    mergeDuplicates()
    await deletions.finish()
    const knownIds = new Set([...collectSessionIds(chats.all()), ...deletions.waitingIds()])
    const listedIds = new Set<string>()
    let recovered = 0
    let pages = 0
    let isWhole = false
    for await (const page of listedPages(auth)) {
      pages += 1
      isWhole = page.isLast && page.isWhole
      await chats.whenLoaded()
      if (epoch !== account.epoch) return
      for (const { id } of page.chats) listedIds.add(id)
      recovered += takePage(page.chats, knownIds)
    }
    recordRecovery(recovered)
    if (isWhole) pruneUnlisted(listedIds, pages)
    mergeDuplicates()
    refreshFocusedChat()
    listed = { at: Date.now(), epoch, pages }
  }

  /** Joins the run under way, if there is one. Never rejects. */
  function list(): Promise<void> {
    const auth = account.cloudAuth()
    if (underWay || !auth) return underWay ?? Promise.resolve()
    const run = syncWithListing(auth)
      .catch((error) => console.warn('[Sessions] cloud session registry sync failed:', error))
      .finally(() => {
        if (underWay === run) underWay = undefined
      })
    underWay = run
    return run
  }

  /** The clock may have been set back since. */
  const isFresh = (forMs = CLOUD_REGISTRY_TTL_MS) =>
    listed.epoch === account.epoch && Math.abs(Date.now() - listed.at) < forMs

  async function ensureFresh(force = false): Promise<boolean> {
    if (underWay) {
      await underWay
      if (!force) return isFresh()
    }
    if (force || !isFresh()) await list()
    return isFresh()
  }

  return {
    ensureFresh,
    mergeDuplicates,

    async keepFresh() {
      await underWay
      if (isFresh(listed.pages * REST_FOR_EACH_PAGE_MS)) return false
      await list()
      return true
    },

    async resumeTurns(force) {
      if (!account.cloudAuth()) return
      const { epoch } = account
      await ensureFresh(force)
      for (const chat of chats.all()) {
        if (epoch !== account.epoch) return
        const mayRun = turns.isRunning(chat.id) || (chats.has(chat) && chat.activeCloudTurn)
        if (chat.cloudChat && chat.serverSessionId && mayRun) await sync.refresh(chat.id)
      }
    },

    async markStreamed(chat) {
      if (!chat.serverSessionId) return
      const progress = markChatProgress(parts, chat.id)
      await ensureFresh(true)
      if (progress() !== 'gone') chats.change(chat, listing.marksInStep(chat))
    },

    lastRecovery: () => ({ recoveredFromServerAt, lastRecoveredCount }),
  }
}

/** Without all of its pages the list is not whole: a chat that it lacks may well be there. */
async function* listedPages(auth: CloudAuth) {
  let totalPages = 1
  let isWhole = true
  for (let page = 1; page <= Math.min(totalPages, MAX_PAGES); page++) {
    const listing = await listCloudSessions(auth, { page })
    const { sessions } = listing
    totalPages = listing.totalPages
    isWhole &&= listing.isWhole
    yield { chats: sessions, isLast: page >= totalPages, isWhole }
    if (sessions.length === 0) return
  }
}

function recordsByServerId(sessions: Iterable<ChatSession>): Map<string, ChatSession> {
  const records = new Map<string, ChatSession>()
  for (const session of sessions) {
    for (const id of collectSessionIds([session])) if (!records.has(id)) records.set(id, session)
  }
  return records
}

/** Chats of tasks, channels and orbels are never or not always listed. */
function isPrunable(
  session: ChatSession,
  listedIds: Set<string>,
  listing: Pick<ServerListing, 'has'>,
): boolean {
  const { cloudChat, serverSessionId, orbelRole, createdAt } = session
  if (!cloudChat || !serverSessionId || listedIds.has(serverSessionId)) return false
  if (session.miniprogTask || session.channelLane) return false
  if (orbelRole === 'home' || orbelRole === 'clone') return false
  return listing.has(serverSessionId) || !(Date.now() - Date.parse(createdAt) < PRUNE_GRACE_MS)
}
