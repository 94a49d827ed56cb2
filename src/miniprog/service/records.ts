/** What the mini-program service answers with, as far as the app reads it. */

export type MiniprogHostKind = 'web' | 'desktop'
export type VaultAccess = 'read' | 'write'
/** Another text after each change of a program's files; compared for equality only. */
export type ProgramVersion = string

/** One installed mini program. */
export interface MiniprogAppRecord {
  pkg: string
  /** Missing where the program is broken. */
  name?: string
  version: string
  description: string
  /** Where it may run. */
  hosts: MiniprogHostKind[]
  /** What is wrong with it. */
  errors: string[]
}

export interface MiniprogManifest {
  pkg: string
  name: string
  version: string
  /** The first one opens by itself. */
  pages: string[]
  hosts: MiniprogHostKind[]
}

/** A folder of the notes that the program may use. */
export interface MiniprogGrant {
  pathPrefix: string
  access: VaultAccess
}

export interface MiniprogBundle {
  manifest: MiniprogManifest
  updatedAt: ProgramVersion
  grants: MiniprogGrant[]
  /** What the service provides to the page. */
  capabilities?: string[]
  /** Passed on to the page as it came. */
  device?: unknown
}

/** A page ready to load, with texts in it that the app replaces. */
export interface MiniprogPageDocument {
  page: string
  updatedAt?: ProgramVersion
  html: string
  slots: { token: string; env: string; theme: string }
}

export interface MiniprogCallResult {
  value?: unknown
  /** What a job wrote down. */
  logs?: string[]
  /** Which lists have changed. */
  refresh?: string[]
  /** For the page, while the call goes on. */
  event?: unknown
  /** The call that brings the rest of the answer. */
  follow?: { method: string; params?: unknown; afterMs: number }
}

export interface MiniprogCapabilityItem {
  name: string
  /** None where the service says something that this app doesn't know yet. */
  status?: 'ok' | 'setup' | 'missing'
  /** The program's own words. */
  reason?: string
  note?: string
  path?: string
  access?: VaultAccess
  secret?: string
  label?: string
  login?: string
  domains?: string[]
}

export interface MiniprogCapabilityReport {
  updatedAt?: ProgramVersion
  host: string
  /** Where it ran last. */
  lastHost?: string | null
  /** False: not on this host. */
  allowed?: boolean
  needsConfirm: boolean
  degraded: boolean
  items: MiniprogCapabilityItem[]
}

export interface MiniprogSecretSlot {
  name: string
  label?: string
  reason?: string
  set: boolean
  /** The saved secret that fills it. */
  source: string
  login?: { host: string }
}

export interface MiniprogSettings {
  orbelId: string | null
  orbels: { id: string; name: string }[]
  /** Null for automatic. */
  modelId: string | null
  models: { name: string }[]
  secrets: MiniprogSecretSlot[]
  savedSecretNames: string[]
  secretsAvailable: boolean
}

export interface MiniprogTimer {
  name: string
  cron: string
  tz: string
  kind: 'job' | 'task'
  job?: string
  goal?: string
  nextRunAt?: string | null
  lastRunAt?: string | null
  lastStatus?: string | null
  lastError?: string | null
}

export interface MiniprogJobRun {
  id: string
  job: string
  createdAt: string
  timerName?: string
  durationMs: number
  status: 'ok' | 'error'
  error?: string
  resultPreview?: string
  logs?: string[]
}

type MiniprogTaskStatus =
  'queued' | 'running' | 'waiting_user' | 'succeeded' | 'failed' | 'cancelled'

export interface MiniprogTaskQuestion {
  id: string
  prompt: string
  allowMultiple?: boolean
  options: { id: string; label: string; description?: string }[]
}

export interface MiniprogTaskRun {
  runId: string
  status: MiniprogTaskStatus
  /** `timer` for runs that a timer started. */
  origin?: string
  createdAt: string
  goal: string
  budget?: { maxSteps: number; maxMinutes: number }
  /** Tool calls so far. */
  steps: number
  /** How often it was given more budget. */
  continues?: number
  recipe?: { name: string }
  summary?: string
  notes?: string
  error?: string
  progress?: string
  paused?: { reason: 'steps' | 'time' | 'interrupted'; addSteps: number; addMinutes: number }
  pending?: {
    id: string
    kind: string
    handoff?: { reason?: string; instructions?: string }
    questions?: MiniprogTaskQuestion[]
  }
  /** Its conversation. */
  sessionId?: string
  exclusive?: string
}

export interface MiniprogBackup {
  path: string
  at: string
  reason: 'auto' | 'manual' | 'pre-upgrade' | 'pre-restore'
  size: number
}

export interface MiniprogBackupSchedule {
  enabled: boolean
  every: 'day' | 'week'
  /** How many of each program stay. */
  keep: number
  lastRunAt?: string | null
  nextRunAt?: string | null
  lastError?: string | null
}

export interface MiniprogPublisher {
  handle: string
  /** What the package names of the user's programs begin with. */
  namespace: string
  canChange: boolean
  formerHandle?: string | null
}

export interface ShownPublisher {
  kind: 'official' | 'you' | 'user' | 'unknown'
  ns?: string
}

interface VersionMark {
  version: string
  dataVersion: number
  publisher: ShownPublisher
}

/** What replacing an installed program would do. */
export interface MiniprogUpgradeReport {
  /** Sent back to go ahead. */
  token: string
  name: string
  samePublisher: boolean
  relation: 'reinstall' | 'other'
  /** `DOWNGRADE`: the version is older; anything else: its data is. */
  blocked?: string
  installed: VersionMark & { modified: boolean }
  incoming: VersionMark
  added: { kind: 'capability' | 'domain' | 'secret' | 'vault'; name: string; reason?: string }[]
  reach: { dataFiles: number; secrets: string[]; domains: string[] }
  resets?: { grants: number; secretBindings: number; sessions: number }
}

export type MiniprogImportResult =
  | {
      upgraded?: undefined
      name: string
      pkg: string
      files: number
      dataFiles: number
      dataSkipped: boolean
      warnings: string[]
    }
  | { upgraded: true; name: string; version: string }

export interface MiniprogTestReport {
  validation: { ok: boolean; errors: string[]; warnings: string[] }
  results: {
    file: string
    name: string
    passed: boolean
    error?: string
    /** Step -1 is the loading of the page. */
    steps: { index: number; kind: string; ok: boolean; message?: string }[]
  }[]
}

export interface MarketItem {
  pkg: string
  name: string
  /** One emoji. */
  icon: string
  version: string
  /** In Chinese. */
  tagline: string
  taglineEn: string
  installed: { pkg: string; update: boolean; fromMarket: boolean; modified: boolean }[]
}

export interface MarketPermission {
  kind: 'capability' | 'vault' | 'secret'
  name: string
  reason?: string
}

export interface MarketItemDetail extends MarketItem {
  readme: string
  changelog: string
  permissions: MarketPermission[]
  /** The sample data. */
  seed: { files: number; rows: number }
}
