import { errorText } from '@/foundation/async/error-text'
import { oneOf, wholeCount } from '@/foundation/values/json-values'
import type { MiniprogBackup, MiniprogBackupSchedule } from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import type { ServerCore } from '../../core/server-core'
import { DATA_LIMITS } from '../calls/data-folder'
import { PROGRAM_DATA, PROGRAMS, type Program, type ProgramStore } from '../program/program-store'
import { dataFiles, programFiles, replaceData, replaceProgram } from './installed-files'
import { newTrust, originOf, ownerOf, signatureOf } from './origins'
import {
  digestOf,
  PACKAGE_LIMITS,
  type PackageContent,
  readContent,
  writePackage,
} from './package-file'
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
/**
 * A program as large as a package can be, with all its data and the signature of its publisher. Data from
 * before it had a limit may be larger, and no program is updated or put back without a backup.
 */
const LIMITS = {
  name: 'The backup',
  files: PACKAGE_LIMITS.files + DATA_LIMITS.files + 1,
  bytes: PACKAGE_LIMITS.bytes + 5 * DATA_LIMITS.bytes,
}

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

  backUp(account: Account, pkg: string, reason: Exclude<Reason, 'pre-restore'>): void {
    this.copy(account, pkg, reason)
    const { keep } = this.scheduleOf(account)
    const backups = this.list(account, pkg)
    const ofRestores = backups.filter((backup) => backup.reason === 'pre-restore')
    const others = backups.filter((backup) => !ofRestores.includes(backup))
    for (const old of [...others.slice(keep), ...ofRestores.slice(keep)]) {
      this.programs.filesOf(account.id).remove(old.path)
    }
  }

  /** All programs that have changed since their last backup. */
  backUpAll(account: Account, reason: 'auto' | 'manual') {
    const backedUp: string[] = []
    const errors: string[] = []
    let skipped = 0
    for (const pkg of this.programs.names(account.id)) {
      try {
        if (this.isBackedUp(account, this.programs.get(account.id, pkg))) skipped += 1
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

  /**
   * Puts program and data back; what they are now is kept as one more backup. Others stay: whoever
   * looks for the last good one must still find it behind those already tried.
   */
  restore(account: Account, path: string): { version: string } {
    const known = this.list(account).some((backup) => backup.path === path)
    const files = this.programs.filesOf(account.id)
    const bytes = known ? files.read(path) : undefined
    if (!bytes) throw new ApiError(404, 'That backup is gone', 'NOT_FOUND')
    const content = readContent(bytes, LIMITS)
    const pkg = path.slice(FOLDER.length + 1).split('/')[0] ?? ''
    const installed = this.programs.find(account.id, pkg)
    if (installed && !this.isBackedUp(account, installed)) this.copy(account, pkg, 'pre-restore')
    const isHere = digestOf(programFiles(files, pkg)) === content.digest
    this.programs.replace(account.id, pkg, (record) => {
      replaceProgram(files, pkg, content.program)
      replaceData(files, pkg, content.data)
      // Where only the data were others, the program stays whose it is: older backups don't say that.
      if (!isHere) this.takeOrigin(account, record, content)
    })
    const { record, save, manifest } = this.programs.get(account.id, pkg)
    record.copy = { path, state: this.stateOf(account, pkg) }
    save()
    return { version: manifest.version }
  }

  private takeOrigin(account: Account, record: Program['record'], content: PackageContent): void {
    const user = this.publishers.of(account)
    // The user also signs what they have changed of others' programs: that stays theirs.
    const isOfUser = content.origin?.publicKey === user.publicKey
    const origin = isOfUser ? content.cameFrom : originOf(content)
    if (ownerOf({ origin }, user) !== ownerOf(record, user)) Object.assign(record, newTrust())
    record.origin = origin
  }

  private copy(account: Account, pkg: string, reason: Reason): void {
    const program = this.programs.get(account.id, pkg)
    const { files, record, save } = program
    const content = { program: programFiles(files, pkg), data: dataFiles(files, pkg) }
    const signature = signatureOf(program, digestOf(content.program), this.publishers.of(account))
    const time = new Date().toISOString().replace(/[:.]/g, '-')
    const path = `${FOLDER}/${pkg}/${time}.${reason}.opk`
    const origin = { ...signature, cameFrom: record.origin }
    files.write(path, writePackage(content, origin, LIMITS))
    record.copy = { path, state: this.stateOf(account, pkg) }
    save()
  }

  private isBackedUp(account: Account, { pkg, files, record: { copy } }: Program): boolean {
    return (
      copy?.state === this.stateOf(account, pkg) &&
      files.list(`${FOLDER}/${pkg}`).some(({ path }) => path === copy.path)
    )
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
