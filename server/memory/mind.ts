import type {
  CloudOrbelMemory,
  CloudOrbelMemoryFile,
  MemoryRunStart,
} from '@/api/orbels/cloud-orbel-mind'
import { normalizeOrbelMemorySettings } from '@/foundation/records/client-settings'
import { dayOf, localTime } from '../account/account-time'
import type { Account } from '../account/accounts'
import type { ChatNotice } from '../chats/store'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import { orbelRecordName } from '../orbels/orbel-records'
import type { OrbelStore, StoredOrbel } from '../orbels/orbel-store'

interface MindFile extends Omit<CloudOrbelMemoryFile, 'size'> {
  content: string
}

interface Mind extends Omit<CloudOrbelMemory, 'orbelId' | 'activity' | 'files'> {
  files: MindFile[]
}

type RunKind = 'nap' | 'dreaming'

const RUN_MS = 6000
const MAX_READ = 20_000
const MAIN_FILE = 'MEMORY.md'
const RULES = normalizeOrbelMemorySettings()

const isUnmerged = (file: MindFile) => file.merged === false

/**
 * What orbels write down: a line for each talk, which a nap or dreaming later takes into the main
 * file. They keep the words as they are; a language model would sum them up.
 */
export class Minds {
  private readonly runs = new Map<string, NodeJS.Timeout>()

  constructor(
    private readonly core: ServerCore,
    private readonly orbels: OrbelStore,
  ) {}

  answerOf(account: Account, orbel: StoredOrbel): CloudOrbelMemory {
    const { files, ...about } = this.recordOf(account, orbel).value
    return {
      orbelId: orbel.id,
      activity: orbel.memoryActivity,
      ...about,
      files: files.map(({ content, ...file }) => ({ ...file, size: Buffer.byteLength(content) })),
    }
  }

  read(account: Account, orbel: StoredOrbel, path: string) {
    const { files } = this.recordOf(account, orbel).value
    const file = files.find(({ relativePath }) => relativePath === path)
    if (!file) throw new ApiError(404, 'There is no such memory file', 'MEMORY_FILE_NOT_FOUND')
    const truncated = file.content.length > MAX_READ
    return { relativePath: path, content: file.content.slice(0, MAX_READ), truncated }
  }

  write(account: Account, orbel: StoredOrbel, file: Omit<MindFile, 'mtimeMs'>, at = Date.now()) {
    const record = this.recordOf(account, orbel)
    const { files } = record.value
    const known = files.find(({ relativePath }) => relativePath === file.relativePath)
    if (known) Object.assign(known, file, { mtimeMs: at })
    else files.push({ ...file, mtimeMs: at })
    record.save()
  }

  start(account: Account, orbel: StoredOrbel, kind: RunKind, force: boolean): MemoryRunStart {
    const reason = this.whyNot(account, orbel, kind, force)
    if (reason) return { started: false, reason }
    this.setActivity(account, orbel, kind)
    const lengthMs = RUN_MS * this.core.settings.modelPace
    this.runs.set(orbel.id, setTimeout(() => this.finish(account, orbel, kind), lengthMs).unref())
    return { started: true }
  }

  cancel(account: Account, orbel: StoredOrbel, kind: RunKind): boolean {
    if (orbel.memoryActivity !== kind) return false
    clearTimeout(this.runs.get(orbel.id))
    this.setActivity(account, orbel, null)
    return true
  }

  /** Once a night, for every orbel that may dream now. */
  dreamIfDue(account: Account, orbel: StoredOrbel): void {
    const { lastDreamingSuccessDay } = this.recordOf(account, orbel).value
    if (lastDreamingSuccessDay !== dayOf(account)) this.start(account, orbel, 'dreaming', false)
  }

  /** What ran when the server ended is over. */
  endActivities(account: Account): void {
    for (const orbel of this.orbels.all(account)) orbel.memoryActivity = null
  }

  private whyNot(account: Account, orbel: StoredOrbel, kind: RunKind, force: boolean) {
    const home = this.core.chats.get(account.id, orbel.homeSessionId)
    const unmerged = this.recordOf(account, orbel).value.files.filter(isUnmerged)
    if (orbel.memoryActivity) return 'busy'
    if (kind === 'dreaming' && !orbel.dreamingEnabled) return 'disabled'
    if (this.core.turns.of(home)) return 'session-busy'
    if (unmerged.length === 0) return 'nothing-to-merge'
    if (force) return undefined
    if (kind === 'dreaming') return isDreamingTime(account, orbel) ? undefined : 'outside-window'
    const length = unmerged.reduce((sum, { content }) => sum + content.length, 0)
    const sideFiles = unmerged.filter(({ group }) => group === 'side').length
    const isEnough =
      sideFiles >= RULES.napSideBacklogThreshold || length >= RULES.napJournalCharsThreshold
    return isEnough ? undefined : 'below-threshold'
  }

  private finish(account: Account, orbel: StoredOrbel, kind: RunKind): void {
    // It may have been deleted in its sleep.
    if (!this.orbels.all(account).includes(orbel)) return
    const { value: mind } = this.recordOf(account, orbel)
    const unmerged = mind.files.filter(isUnmerged)
    const earlier = mind.files.find(({ relativePath }) => relativePath === MAIN_FILE)?.content
    const chapters = unmerged.map(({ relativePath, content }) => `## ${relativePath}\n\n${content}`)
    for (const file of unmerged) file.merged = true
    const now = new Date().toISOString()
    if (kind === 'nap') mind.lastNapAt = now
    else Object.assign(mind, { lastDreamingAt: now, lastDreamingSuccessDay: dayOf(account) })
    const content = [earlier, ...chapters].filter(Boolean).join('\n\n')
    this.write(account, orbel, { relativePath: MAIN_FILE, group: 'memory', content })
    this.setActivity(account, orbel, null)
  }

  private setActivity(account: Account, orbel: StoredOrbel, activity: RunKind | null): void {
    orbel.memoryActivity = activity
    this.orbels.touch(account, orbel)
  }

  /** Each finished reply leaves a line; what is said through a messenger stands apart. */
  learnFrom({ chat, reason }: ChatNotice): void {
    const orbel = reason === 'turn-done' && this.orbels.of(chat)
    const account = this.core.accounts.all().find(({ id }) => id === chat.accountId)
    const said = chat.messages.findLast(({ role }) => role === 'user')?.content
    if (!orbel || !account || !said) return
    const group = chat.unlisted ? 'side' : 'journal'
    const relativePath = `${group}/${chat.unlisted ? chat.title : dayOf(account)}.md`
    const { files } = this.recordOf(account, orbel).value
    const open = files.find((file) => file.relativePath === relativePath && isUnmerged(file))
    const content = `${open ? `${open.content}\n` : ''}- ${said}`
    this.write(account, orbel, { relativePath, group, merged: false, content })
  }

  private recordOf(account: Account, orbel: StoredOrbel) {
    const name = orbelRecordName(account.id, orbel.id, 'mind')
    return this.core.state.record<Mind>(name, () => ({ files: [] }))
  }
}

/** A window such as 23:00 to 04:00 goes over midnight. */
function isDreamingTime(account: Account, orbel: StoredOrbel): boolean {
  const now = localTime(account).slice(11, 16)
  const start = orbel.dreamingWindowStart ?? RULES.dreamingWindowStart
  const end = orbel.dreamingWindowEnd ?? RULES.dreamingWindowEnd
  return start <= end ? start <= now && now < end : start <= now || now < end
}
