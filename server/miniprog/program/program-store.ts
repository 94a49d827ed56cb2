import { isValidMiniprogPackageName } from '@/api/miniprog/package-names'
import type { MiniprogJobRun, MiniprogTimer } from '@/miniprog/service/records'
import { ApiError } from '../../core/api-error'
import type { StateFolder } from '../../core/state/state-folder'
import { type VaultFiles, vaultFiles } from '../../sync/vault-files'
import {
  type FolderNeed,
  type PlainCapability,
  type ReadManifest,
  readManifest,
  type SecretNeed,
} from './program-manifest'

export const PROGRAMS = 'miniprog'
export const PROGRAM_DATA = 'miniprog_data'

export interface Grant {
  pathPrefix: string
  access: 'read' | 'write'
}

export type ProgramHost = 'web' | 'desktop'

/** All that a version asks for, and may do once the user has agreed. */
export interface Rights {
  capabilities: PlainCapability[]
  domains: string[]
  vault: Pick<FolderNeed, 'path' | 'access'>[]
  secrets: Pick<SecretNeed, 'name' | 'domains'>[]
}

/** What the user reads of a version, and agrees to. */
export interface Agreement {
  version: string
  host: ProgramHost
  rights: Rights
}

/** Who published the installed copy, its files as they came, and the proof where there was one. */
export interface Origin {
  publisher: string
  ns: string
  digest: string
  pkg?: string
  signature?: string
}

/** What the server keeps of a program besides its files. */
interface ProgramRecord {
  grants: Grant[]
  /** What the user has read last for each host, and may be about to answer. */
  told?: Partial<Record<ProgramHost, Agreement>>
  /** The newest first. */
  agreements?: Agreement[]
  /** What older servers kept in their place: the needs that the user had agreed to, as one text. */
  confirmed?: Partial<Record<ProgramHost, string>>
  lastHost?: ProgramHost
  orbelId?: string
  modelId?: string
  secretBindings: Record<string, string>
  timers: MiniprogTimer[]
  jobRuns: MiniprogJobRun[]
  /** For each note that it wrote lately: a mark of the text that was stored, and of the one it had sent. */
  written?: Record<string, [stored: string, asked: string]>
  /** Neither the user's own programs have it nor those that came with the account. */
  origin?: Origin
  /** The backup that holds its files and data as they were in this state. */
  copy?: { path: string; state: string }
}

const newProgramRecord = (): ProgramRecord => ({
  grants: [],
  secretBindings: {},
  timers: [],
  jobRuns: [],
})

/** An installed program: its files are notes of the account, so that agents can write them. */
export interface Program extends ReadManifest {
  pkg: string
  files: VaultFiles
  /** Changes with each of its files. */
  updatedAt: string
  record: ProgramRecord
  save(): void
  page(name: string): string | undefined
  job(name: string): string | undefined
}

export class ProgramStore {
  constructor(private readonly state: StateFolder) {}

  filesOf(accountId: string): VaultFiles {
    return vaultFiles(this.state, accountId)
  }

  /** The packages that have a folder, whatever is in it. */
  names(accountId: string): string[] {
    const folders = this.filesOf(accountId)
      .list(PROGRAMS)
      .map(({ path }) => path.split('/')[1] ?? '')
    return [...new Set(folders)].filter(isValidMiniprogPackageName)
  }

  find(accountId: string, pkg: string): Program | undefined {
    if (!isValidMiniprogPackageName(pkg)) return undefined
    const files = this.filesOf(accountId)
    const folder = `${PROGRAMS}/${pkg}`
    if (files.list(folder).length === 0) return undefined
    const { value: record, save } = this.state.record(recordName(accountId, pkg), newProgramRecord)
    const textOf = (name: string) => readable(files, `${folder}/${name}`)
    const program = {
      pkg,
      files,
      updatedAt: String(files.revisionOf(folder)),
      record,
      save,
      ...readManifest(textOf('manifest.json')),
      page: (name: string) => textOf(`pages/${name}.html`),
      job: (name: string) => textOf(`jobs/${name}.js`),
    }
    for (const page of program.manifest.pages) {
      if (program.page(page) === undefined) program.errors.push(`pages/${page}.html is missing`)
    }
    return program
  }

  /** Those that the server keeps something of besides their files, such as timers. */
  known(accountId: string): Program[] {
    const prefix = recordName(accountId, '')
    return this.state
      .names(prefix)
      .flatMap((name) => this.find(accountId, name.slice(prefix.length)) ?? [])
  }

  get(accountId: string, pkg: string): Program {
    const program = this.find(accountId, pkg)
    if (program) return program
    throw new ApiError(404, `There is no mini program "${pkg}"`, 'NOT_FOUND')
  }

  /**
   * Replaces a program's files together with what is kept of it besides, or nothing: a server that is
   * killed at that moment must not leave the new files what the old ones had.
   */
  replace(accountId: string, pkg: string, change: (record: ProgramRecord) => void): void {
    const name = recordName(accountId, pkg)
    const { value: record, save, saveNow } = this.state.record(name, newProgramRecord)
    // Were it left out, an origin that the change has added would stay.
    const before = { origin: undefined, ...record }
    try {
      this.filesOf(accountId).atomically(() => {
        change(record)
        saveNow()
      })
    } catch (error) {
      Object.assign(record, before)
      save()
      throw error
    }
  }

  remove(accountId: string, pkg: string, { keepData = false } = {}): void {
    const { files, record } = this.get(accountId, pkg)
    files.remove(`${PROGRAMS}/${pkg}`)
    if (!keepData) files.remove(`${PROGRAM_DATA}/${pkg}`)
    const name = recordName(accountId, pkg)
    this.state.remove(name)
    // A job may still be at work, and goes by this.
    Object.assign(record, { grants: [], agreements: [] })
    // Another publisher's program must not find the data.
    const { origin } = record
    if (keepData) this.state.record(name, () => ({ ...newProgramRecord(), origin })).save()
  }

  /** What is known of a program that is gone and has left data behind. */
  leftBehind(accountId: string, pkg: string): Pick<ProgramRecord, 'origin'> | undefined {
    const hasData = this.filesOf(accountId).list(`${PROGRAM_DATA}/${pkg}`).length > 0
    return hasData ? this.state.find<ProgramRecord>(recordName(accountId, pkg))?.value : undefined
  }
}

/** A file that the disk doesn't give counts as missing: one such program would hide all others. */
function readable(files: VaultFiles, path: string): string | undefined {
  try {
    return files.readText(path)
  } catch (error) {
    console.error(`${path} can't be read:`, error)
    return undefined
  }
}

const recordName = (accountId: string, pkg: string) => `${accountId}/miniprog/${pkg}`
