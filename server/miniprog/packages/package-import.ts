import { createHash } from 'node:crypto'
import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import type {
  MiniprogImportResult,
  MiniprogUpgradeReport,
  ShownPublisher,
} from '@/miniprog/service/records'
import type { Account } from '../../account/accounts'
import { ApiError } from '../../core/api-error'
import { type ProgramManifest, textIn } from '../program/program-manifest'
import { PROGRAM_DATA, type Program, type ProgramStore } from '../program/program-store'
import type { Backups } from './backups'
import { dataFiles, programFiles, replaceData, replaceProgram } from './installed-files'
import { newTrust, originOf, ownerOf } from './origins'
import { digestOf, type ProgramPackage } from './package-file'
import type { Publishers } from './publishers'

interface ImportWishes {
  /** Another name for the incoming program. */
  as?: string
  /** The token of the report that the user has agreed to. */
  upgrade?: string
  acceptRisk: boolean
  language: 'en' | 'zh'
}

/** Installs packages, and replaces installed programs once the user knows what that means. */
export class PackageImport {
  constructor(
    private readonly programs: ProgramStore,
    private readonly publishers: Publishers,
    private readonly backups: Backups,
  ) {}

  import(account: Account, incoming: ProgramPackage, wishes: ImportWishes): MiniprogImportResult {
    const pkg = wishes.as ?? incoming.pkg
    if (!isValidMiniprogPackageName(pkg)) {
      throw new ApiError(400, `"${pkg}" is no name for a package`, 'INVALID_ARGUMENT')
    }
    const installed = this.programs.find(account.id, pkg)
    const refuse = (message: string, upgrade?: MiniprogUpgradeReport) =>
      new ApiError(409, message, 'OPK_PKG_EXISTS', {
        detail: { pkg, suggestion: this.freeName(account, pkg), upgrade },
      })
    if (!installed) {
      if (this.wouldFindDataOfOthers(account, pkg, incoming)) {
        throw refuse(`"${pkg}" has left data here that may be another publisher's`)
      }
      return this.install(account, pkg, incoming, wishes.language)
    }
    const report = this.report(account, installed, incoming, wishes.language)
    if (!wishes.upgrade) throw refuse(`"${pkg}" is already installed`, report)
    return this.upgrade(account, installed, incoming, report, wishes)
  }

  upgrade(
    account: Account,
    installed: Program,
    incoming: ProgramPackage,
    report: MiniprogUpgradeReport,
    { upgrade, acceptRisk, language }: Omit<ImportWishes, 'as'>,
  ): MiniprogImportResult {
    const refuse = (message: string, code: string) =>
      new ApiError(409, message, code, { detail: { upgrade: report } })
    if (report.blocked)
      throw refuse('An older version takes no newer one’s place', 'UPGRADE_BLOCKED')
    if (upgrade !== report.token) {
      throw refuse('Something has changed meanwhile; look at it once more', 'UPGRADE_CHANGED')
    }
    if (!report.samePublisher && !acceptRisk) {
      throw refuse('It comes from another publisher', 'UPGRADE_RISK')
    }
    const { pkg, files } = installed
    this.backups.backUp(account, pkg, 'pre-upgrade')
    const isHere = digestOf(programFiles(files, pkg)) === incoming.digest
    this.programs.replace(account.id, pkg, (record) => {
      replaceProgram(files, pkg, incoming.program)
      if (!report.samePublisher) Object.assign(record, newTrust())
      this.takeOrigin(record, incoming, isHere)
    })
    const { name, version } = incoming.manifest
    return { upgraded: true, name: textIn(language, name) || pkg, version }
  }

  install(
    account: Account,
    pkg: string,
    incoming: ProgramPackage,
    language: 'en' | 'zh',
  ): MiniprogImportResult {
    const { program, data, manifest } = incoming
    const files = this.programs.filesOf(account.id)
    const hasData = files.list(`${PROGRAM_DATA}/${pkg}`).length > 0
    this.programs.replace(account.id, pkg, (record) => {
      replaceProgram(files, pkg, program)
      if (!hasData) replaceData(files, pkg, data)
      // Of a program whose files were deleted among the notes, all this is still there.
      Object.assign(record, newTrust())
      this.takeOrigin(record, incoming, record.origin?.digest === incoming.digest)
    })
    const { errors, warnings } = this.programs.get(account.id, pkg)
    return {
      name: textIn(language, manifest.name) || pkg,
      pkg,
      files: program.size,
      dataFiles: hasData ? 0 : data.size,
      dataSkipped: hasData && data.size > 0,
      warnings: [...errors, ...warnings],
    }
  }

  report(
    account: Account,
    installed: Program,
    incoming: ProgramPackage,
    language: 'en' | 'zh',
  ): MiniprogUpgradeReport {
    const { pkg, files, record, manifest: old } = installed
    const { manifest } = incoming
    const digest = digestOf(programFiles(files, pkg))
    const oldKey = ownerOf(record, this.publishers.of(account))
    const newKey = incoming.origin?.publicKey ?? ''
    const isSame = digest === incoming.digest || (newKey !== '' && newKey === oldKey)
    const order = compareVersions(manifest.version, old.version)
    return {
      token: createHash('sha256').update(`${installed.updatedAt} ${incoming.digest}`).digest('hex'),
      name: textIn(language, manifest.name) || pkg,
      samePublisher: isSame,
      relation: order === 0 ? 'reinstall' : 'other',
      ...(order < 0 && { blocked: 'DOWNGRADE' }),
      ...(order >= 0 && manifest.dataVersion < old.dataVersion && { blocked: 'DATA_DOWNGRADE' }),
      installed: {
        version: old.version,
        dataVersion: old.dataVersion,
        modified: record.origin !== undefined && record.origin.digest !== digest,
        publisher: this.describe(
          account,
          oldKey,
          record.origin?.ns ?? this.publishers.of(account).ns,
        ),
      },
      incoming: {
        version: manifest.version,
        dataVersion: manifest.dataVersion,
        publisher: this.describe(account, newKey, incoming.origin?.ns ?? ''),
      },
      added: addedNeeds(old, manifest, language),
      reach: {
        dataFiles: dataFiles(files, pkg).size,
        secrets: manifest.secrets.map(({ name }) => name),
        domains: domainsOf(manifest),
      },
      ...(!isSame && {
        resets: {
          grants: record.grants.length,
          secretBindings: Object.keys(record.secretBindings).length,
          sessions: 0,
        },
      }),
    }
  }

  /**
   * Whoever signs files that the user has already doesn't become their publisher, and so gets nothing
   * with the next version. Only the market does: programs that came with the account are its own.
   */
  private takeOrigin(record: Program['record'], incoming: ProgramPackage, isHere: boolean): void {
    if (isHere && incoming.origin?.publicKey !== this.publishers.official().publicKey) return
    record.origin = originOf(incoming)
  }

  private wouldFindDataOfOthers(account: Account, pkg: string, incoming: ProgramPackage): boolean {
    const left = this.programs.leftBehind(account.id, pkg)
    if (!left || left.origin?.digest === incoming.digest) return false
    // Whatever the user has signed is theirs, such as a program that they have changed.
    const owners = [
      this.publishers.of(account).publicKey,
      left.origin?.publisher ?? this.publishers.official().publicKey,
    ]
    return !incoming.origin || !owners.includes(incoming.origin.publicKey)
  }

  private describe(account: Account, publicKey: string, ns: string): ShownPublisher {
    if (!publicKey) return { kind: 'unknown' }
    if (publicKey === this.publishers.of(account).publicKey) return { kind: 'you', ns }
    const isOfficial = publicKey === this.publishers.official().publicKey
    return { kind: isOfficial ? 'official' : 'user', ns }
  }

  private freeName(account: Account, pkg: string): string | undefined {
    for (let n = 2; n < 100; n++) {
      const name = `${pkg}-${n}`
      if (!this.programs.find(account.id, name) && !this.programs.leftBehind(account.id, name)) {
        return isValidMiniprogPackageName(name) ? name : undefined
      }
    }
    return undefined
  }
}

/** Below 0 when the first one is older. */
function compareVersions(a: string, b: string): number {
  const [first, second] = [a, b].map((version) => version.split('.').map(Number))
  for (let index = 0; index < 4; index++) {
    const difference = (first?.[index] ?? 0) - (second?.[index] ?? 0)
    if (difference) return difference
  }
  return 0
}

const domainsOf = ({ net, secrets }: ProgramManifest): string[] => [
  ...new Set([...(net?.domains ?? []), ...secrets.flatMap(({ domains }) => domains)]),
]

function addedNeeds(
  old: ProgramManifest,
  next: ProgramManifest,
  language: 'en' | 'zh',
): MiniprogUpgradeReport['added'] {
  const needs = (manifest: ProgramManifest): MiniprogUpgradeReport['added'] => [
    ...manifest.capabilities.map(({ name, reason }) => ({
      kind: 'capability' as const,
      name,
      reason: textIn(language, reason),
    })),
    ...domainsOf(manifest).map((name) => ({ kind: 'domain' as const, name })),
    ...manifest.secrets.map(({ name, reason }) => ({
      kind: 'secret' as const,
      name,
      reason: textIn(language, reason),
    })),
    ...manifest.vault.map(({ path, reason }) => ({
      kind: 'vault' as const,
      name: path,
      reason: textIn(language, reason),
    })),
  ]
  const known = new Set(needs(old).map(({ kind, name }) => `${kind} ${name}`))
  return needs(next).filter(({ kind, name }) => !known.has(`${kind} ${name}`))
}
