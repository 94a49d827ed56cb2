import { errorText } from '@/foundation/async/error-text'
import { oneOf, wholeCount } from '@/foundation/values/json-values'
import type { MiniprogBackup, MiniprogBackupSchedule } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { PROGRAM_DATA, PROGRAMS, type ProgramStore } from '../program/program-store'
import { dataFiles, programFiles, replaceData, replaceProgram } from './installed-files'
import { readPackage, writePackage } from './package-file'
import type { Publishers } from './publishers'

/** Beside the programs, so that the notes hold everything. */
const FOLDER = `${PROGRAMS}/backup`
const FILE = /^(\d{4}-\d\d-\d\dT\d\d-\d\d-\d\d-\d{3}Z)\.([a-z-]+)\.opk$/
const REASONS = ['auto', 'manual', 'pre-upgrade', 'pre-restore'] as const
type Reason = (typeof REASONS)[number]

const DAY_MS = 24 * 60 * 60_000
const PERIODS = { day: DAY_MS, week: 7 * DAY_MS }
const LOOK_EVERY_MS = 10 * 60_000
const MOST_KEPT = 100

/** Copies of programs with their data, taken by hand, on schedule, and before anything is replaced. */
export class Backups {
  constructor(
    private readonly core: Pick<ServerCore, 'accounts' | 'state'>,
    private readonly programs: ProgramStore,
    private readonly publishers: Publishers,
  ) {
    core.state.repeat(LOOK_EVERY_MS, () => this.runDue())
  }

  scheduleOf(account: Account): MiniprogBackupSchedule {
    return this.recordOf(account).value
  }

  changeSchedule(account: Account, wanted: Record<string, unknown>): MiniprogBackupSchedule {
    const { value, save } = this.recordOf(account)
    if (typeof wanted.enabled === 'boolean') value.enabled = wanted.enabled
    value.every = oneOf(wanted.every, ['day', 'week']) ?? value.every
    const keep = wholeCount(wanted.keep)
    if (keep) value.keep = Math.min(keep, MOST_KEPT)
    const last = value.lastRunAt ? Date.parse(value.lastRunAt) : Date.now()
    const next = Math.max(Date.now(), last + PERIODS[value.every])
    value.nextRunAt = value.enabled ? new Date(next).toISOString() : null
    save()
    return value
  }

  /** The newest first. */
  list(account: Account, pkg?: string): MiniprogBackup[] {
    const folder = pkg ? `${FOLDER}/${pkg}` : FOLDER
    return this.programs
      .filesOf(account.id)
      .list(folder)
      .flatMap(({ path, size }) => {
        const [, time, why] = FILE.exec(path.slice(path.lastIndexOf('/') + 1)) ?? []
        const reason = oneOf(why, REASONS)
        if (!time || !reason) return []
        const at = time.replace(/T(\d\d)-(\d\d)-(\d\d)-(\d+)Z/, 'T$1:$2:$3.$4Z')
        return [{ path, at, reason, size }]
      })
      .sort((a, b) => (a.at < b.at ? 1 : -1))
  }

  backUp(account: Account, pkg: string, reason: Reason): void {
    const files = this.programs.filesOf(account.id)
    const content = { program: programFiles(files, pkg), data: dataFiles(files, pkg) }
    const time = new Date().toISOString().replace(/[:.]/g, '-')
    const bytes = writePackage(pkg, content, this.publishers.of(account))
    files.write(`${FOLDER}/${pkg}/${time}.${reason}.opk`, bytes)
    const { record, save } = this.programs.get(account.id, pkg)
    record.backedUp = this.stateOf(account, pkg)
    save()
    for (const old of this.list(account, pkg).slice(this.scheduleOf(account).keep)) {
      files.remove(old.path)
    }
  }

  /** All programs that have changed since their last backup. */
  backUpAll(account: Account, reason: Reason) {
    const backedUp: string[] = []
    const errors: string[] = []
    let skipped = 0
    for (const pkg of this.programs.names(account.id)) {
      try {
        const { record } = this.programs.get(account.id, pkg)
        if (record.backedUp === this.stateOf(account, pkg)) skipped += 1
        else {
          this.backUp(account, pkg, reason)
          backedUp.push(pkg)
        }
      } catch (error) {
        errors.push(`${pkg}: ${errorText(error)}`)
      }
    }
    const schedule = this.recordOf(account)
    schedule.value.lastRunAt = new Date().toISOString()
    schedule.value.lastError = errors.join('; ') || null
    schedule.save()
    if (schedule.value.enabled) this.changeSchedule(account, {})
    return { backedUp, skipped, errors }
  }

  /** Puts program and data back; what they are now is kept as one more backup. */
  restore(account: Account, path: string): { version: string } {
    const known = this.list(account).some((backup) => backup.path === path)
    const files = this.programs.filesOf(account.id)
    const bytes = known ? files.read(path) : undefined
    if (!bytes) throw new ApiError(404, 'That backup is gone', 'NOT_FOUND')
    const { program, data, manifest } = readPackage(bytes)
    const pkg = path.slice(FOLDER.length + 1).split('/')[0] ?? ''
    if (this.programs.find(account.id, pkg)) this.backUp(account, pkg, 'pre-restore')
    replaceProgram(files, pkg, program)
    replaceData(files, pkg, data)
    return { version: manifest.version }
  }

  private runDue(): void {
    for (const account of this.core.accounts.all()) {
      const { enabled, nextRunAt } = this.scheduleOf(account)
      if (enabled && nextRunAt && Date.parse(nextRunAt) <= Date.now()) {
        this.backUpAll(account, 'auto')
      }
    }
  }

  /** Changes with every file of the program and its data. */
  private stateOf(account: Account, pkg: string): string {
    const files = this.programs.filesOf(account.id)
    return [PROGRAMS, PROGRAM_DATA].map((folder) => files.revisionOf(`${folder}/${pkg}`)).join('.')
  }

  private recordOf(account: Account) {
    return this.core.state.record<MiniprogBackupSchedule>(`${account.id}/miniprog-backups`, () => ({
      enabled: false,
      every: 'day',
      keep: 7,
      lastRunAt: null,
      nextRunAt: null,
      lastError: null,
    }))
  }
}
