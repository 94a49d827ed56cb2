import {
  type ChatOpenRecord,
  chatOpenStats,
  formatChatOpenSummary,
  readChatOpenMetrics,
  writeChatOpenMetrics,
} from './chat-open-records'

const WATCHDOG_MS = 20_000

/** The one chat that is being opened; what is not known yet is absent. */
interface TimedOpen
  extends Pick<ChatOpenRecord, 'openedAt' | 'entry' | 'orbelHome' | 'cachedMessageCount'>,
    Partial<
      Pick<
        ChatOpenRecord,
        | 'sessionKind'
        | 'navMs'
        | 'contentMs'
        | 'loadMs'
        | 'loadOk'
        | 'contentSource'
        | 'messageCount'
        | 'outcome'
      >
    > {
  startedAt: number
  /** Absent while the chat itself is still to be made or found. */
  sessionId?: string
  watchdog: ReturnType<typeof setTimeout>
}

let stamp = { platform: 'web', appVersion: '' }
let timed: TimedOpen | null = null

export function installChatOpenMetrics(platform: string, appVersion: string): void {
  stamp = { platform, appVersion }
  Object.assign(window, {
    __orbelChatOpenMetrics: {
      recent: readChatOpenMetrics,
      stats: () => chatOpenStats(readChatOpenMetrics()),
      clear: () => writeChatOpenMetrics([]),
    },
  })
}

/** The user opens a chat. */
export function startChatOpenMetric(entry: string, sessionId?: string, orbelHome = false): void {
  if (timed) finalise(timed)
  const open: TimedOpen = {
    entry,
    sessionId,
    orbelHome,
    cachedMessageCount: 0,
    startedAt: performance.now(),
    openedAt: new Date().toISOString(),
    watchdog: setTimeout(() => finalise(open), WATCHDOG_MS),
  }
  timed = open
}

const openFor = (sessionId: string): TimedOpen | null =>
  timed && (timed.sessionId ?? sessionId) === sessionId ? timed : null

const elapsedSince = ({ startedAt }: TimedOpen) => Math.round(performance.now() - startedAt)

/** Once the browser has painted what is on screen now, if the open is still being timed. */
function afterPaint(open: TimedOpen, measure: () => void): void {
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (timed === open) measure()
    }),
  )
}

export function isChatOpenPending(sessionId: string): boolean {
  const open = openFor(sessionId)
  return open !== null && open.outcome === undefined
}

/** The conversation is on screen, with or without its messages. */
export function markChatOpenNavigated(
  sessionId: string,
  chat: Pick<ChatOpenRecord, 'sessionKind' | 'orbelHome' | 'cachedMessageCount'>,
): void {
  const open = openFor(sessionId)
  if (!open || open.sessionKind) return
  Object.assign(open, chat, { sessionId, orbelHome: open.orbelHome || chat.orbelHome })
  afterPaint(open, () => {
    open.navMs = elapsedSince(open)
    finaliseWhenComplete(open)
  })
}

/** What the conversation shows. Nothing yet is no answer before the chat was loaded. */
export function markChatOpenContent(
  sessionId: string,
  outcome: 'content' | 'empty' | 'error',
  messageCount: number,
  source?: string,
): void {
  const open = openFor(sessionId)
  if (!open?.sessionKind || open.outcome) return
  if (outcome === 'empty' && open.loadMs === undefined) return
  const contentSource = source ?? (open.cachedMessageCount > 0 ? 'memory' : 'network')
  Object.assign(open, { outcome, messageCount, contentSource })
  afterPaint(open, () => {
    open.contentMs = elapsedSince(open)
    finaliseWhenComplete(open)
  })
}

/** The client has loaded the chat, or failed to. */
export function markChatOpenLoaded(sessionId: string, elapsedMs: number, loadOk: boolean): void {
  const open = openFor(sessionId)
  if (!open || open.loadMs !== undefined) return
  Object.assign(open, { loadMs: Math.round(elapsedMs), loadOk })
  finaliseWhenComplete(open)
  afterPaint(open, () => markChatOpenContent(sessionId, 'empty', 0))
}

/** The user left the chat. One that was never painted leaves no record. */
export function flushChatOpenMetric(): void {
  if (timed?.sessionKind) finalise(timed)
}

function finaliseWhenComplete(open: TimedOpen): void {
  if (open.contentMs !== undefined && open.loadMs !== undefined) finalise(open)
}

function finalise(open: TimedOpen): void {
  clearTimeout(open.watchdog)
  if (timed === open) timed = null
  if (open.navMs === undefined) return
  const record: ChatOpenRecord = {
    schemaVersion: 1,
    openedAt: open.openedAt,
    entry: open.entry,
    sessionKind: open.sessionKind ?? 'cloud',
    orbelHome: open.orbelHome,
    navMs: open.navMs,
    contentMs: open.contentMs,
    loadMs: open.loadMs,
    loadOk: open.loadOk,
    contentSource: open.contentSource,
    cachedMessageCount: open.cachedMessageCount,
    messageCount: open.messageCount,
    outcome: open.outcome ?? 'abandoned',
    ...stamp,
  }
  writeChatOpenMetrics([...readChatOpenMetrics(), record])
  console.info('[chat-open]', formatChatOpenSummary(record))
}
