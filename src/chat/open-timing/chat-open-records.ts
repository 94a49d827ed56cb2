import { readLocalJson, writeLocal } from '@/foundation/state/local-store'

/** How long it took to open a chat, kept on the device for diagnosis. Times are in milliseconds. */
export interface ChatOpenRecord {
  schemaVersion: 1
  openedAt: string
  /** Where it was opened from. */
  entry: string
  sessionKind: 'cloud' | 'local'
  /** It is the home chat of an orbel. */
  orbelHome: boolean
  /** Until the chat was on screen. */
  navMs: number
  /** Until it showed its messages. */
  contentMs?: number
  /** What the client took to load it. */
  loadMs?: number
  loadOk?: boolean
  contentSource?: string
  cachedMessageCount: number
  messageCount?: number
  outcome: 'content' | 'empty' | 'error' | 'abandoned'
  platform: string
  appVersion: string
}

export const CHAT_OPEN_METRICS_KEY = 'orbel_chat_open_metrics'
const KEPT_RECORDS = 200

export function readChatOpenMetrics(): ChatOpenRecord[] {
  const stored = readLocalJson(CHAT_OPEN_METRICS_KEY)
  return Array.isArray(stored) ? stored : []
}

export function writeChatOpenMetrics(records: ChatOpenRecord[]): void {
  writeLocal(CHAT_OPEN_METRICS_KEY, JSON.stringify(records.slice(-KEPT_RECORDS)))
}

export function formatChatOpenSummary(record: ChatOpenRecord): string {
  const { entry, orbelHome, navMs, contentMs, contentSource, loadMs, loadOk } = record
  const parts = [orbelHome ? `${entry} (orbel)` : entry, `nav ${navMs}ms`]
  if (contentMs !== undefined) {
    parts.push(`content ${contentMs}ms${contentSource ? ` (${contentSource})` : ''}`)
  }
  if (loadMs !== undefined) parts.push(`load ${loadMs}ms${loadOk ? '' : ' failed'}`)
  if (record.messageCount !== undefined) parts.push(`${record.messageCount} msgs`)
  if (record.outcome !== 'content') parts.push(record.outcome)
  return parts.join(' · ')
}

/** The value that so many percent of the others do not exceed. */
function percentile(values: number[], percent: number): number | undefined {
  const rank = Math.ceil((percent / 100) * values.length) - 1
  return values.toSorted((a, b) => a - b)[Math.max(0, rank)]
}

function statsOf(records: ChatOpenRecord[]) {
  const times = (name: 'navMs' | 'contentMs' | 'loadMs') =>
    records.flatMap((record) => record[name] ?? [])
  const [nav, content, load] = [times('navMs'), times('contentMs'), times('loadMs')]
  return {
    count: records.length,
    navP50: percentile(nav, 50),
    navP90: percentile(nav, 90),
    contentP50: percentile(content, 50),
    contentP90: percentile(content, 90),
    loadP50: percentile(load, 50),
    loadP90: percentile(load, 90),
  }
}

/** Over all records, over those of orbels and others, and by where the messages came from. */
export function chatOpenStats(
  records: ChatOpenRecord[],
): Record<string, ReturnType<typeof statsOf>> {
  const groups = new Map([['all', records]])
  for (const record of records) {
    const source = `source:${record.contentSource ?? 'none'}`
    for (const name of [record.orbelHome ? 'orbel' : 'plain', source]) {
      groups.set(name, [...(groups.get(name) ?? []), record])
    }
  }
  return Object.fromEntries([...groups].map(([name, members]) => [name, statsOf(members)]))
}
