import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  oneOf,
} from '@/foundation/values/json-values'
import {
  asIs,
  idText,
  listOf,
  nonEmptyText,
  onlyTrue,
  orElse,
  orNull,
  type Read,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import { strangersLine } from '@/foundation/values/strangers-name'
import type {
  MarketItem,
  MarketItemDetail,
  MarketPermission,
  MiniprogAppRecord,
  MiniprogBackup,
  MiniprogBackupSchedule,
  MiniprogBundle,
  MiniprogCapabilityItem,
  MiniprogCapabilityReport,
  MiniprogGrant,
  MiniprogHostKind,
  MiniprogImportResult,
  MiniprogJobRun,
  MiniprogManifest,
  MiniprogPageDocument,
  MiniprogPublisher,
  MiniprogSecretSlot,
  MiniprogSettings,
  MiniprogTaskQuestion,
  MiniprogTaskRun,
  MiniprogTimer,
  MiniprogUpgradeReport,
  ProgramVersion,
  ShownPublisher,
  VaultAccess,
} from './records'

/** What the service answers, as far as a screen would fail without it: one odd record ends nothing. */

/** In the words of whoever wrote the program, whom nobody knows. */
const lineOf =
  (longest: number): Read<string> =>
  (value) => {
    const words = asText(value)
    return words && strangersLine(words, longest)
  }
const givenName = lineOf(40)
const reason = lineOf(140)
/** Long enough for the name of a site, or of a folder. */
const place = lineOf(255)
const name = orElse(givenName, '')
const version = orElse(lineOf(20), '')

const text = orElse(asText, '')
const time = orElse(timeText, '')
const number = orElse(finiteNumber, 0)
const texts = listOf(asText)
const someTexts = orElse(texts, [])

const readHost: Read<MiniprogHostKind> = (value) => oneOf(value, ['web', 'desktop'])
const readHosts = orElse(listOf(readHost), [])
const readAccess: Read<VaultAccess> = (value) => oneOf(value, ['read', 'write'])
const named = recordReader<{ name: string }>({ name: nonEmptyText }, {})

export const readApp = recordReader<MiniprogAppRecord>(
  {
    pkg: nonEmptyText,
    version,
    description: orElse(reason, ''),
    hosts: readHosts,
    errors: orElse(listOf(lineOf(300)), []),
  },
  { name: givenName },
)

export const readGrant = recordReader<MiniprogGrant>(
  { pathPrefix: nonEmptyText, access: orElse(readAccess, 'read') },
  {},
)

const readManifest = recordReader<MiniprogManifest>(
  { pkg: nonEmptyText, name, version, pages: someTexts, hosts: readHosts },
  {},
)

/** Some services count, others name the time. */
export const readVersion: Read<ProgramVersion> = (value) =>
  typeof value === 'number' ? String(value) : asText(value)

export const readBundle = recordReader<MiniprogBundle>(
  {
    manifest: readManifest,
    updatedAt: readVersion,
    grants: orElse(listOf(readGrant), []),
  },
  { capabilities: texts, device: asIs },
)

export const readPage = recordReader<MiniprogPageDocument>(
  {
    page: text,
    html: asText,
    slots: recordReader<MiniprogPageDocument['slots']>(
      { token: nonEmptyText, env: nonEmptyText, theme: nonEmptyText },
      {},
    ),
  },
  { updatedAt: readVersion },
)

const readCapability = recordReader<MiniprogCapabilityItem>(
  { name: nonEmptyText },
  {
    status: (value) => oneOf(value, ['ok', 'setup', 'missing']),
    reason,
    note: asText,
    path: place,
    access: readAccess,
    secret: givenName,
    label: givenName,
    login: place,
    domains: listOf(place),
  },
)

export const readReport = recordReader<MiniprogCapabilityReport>(
  {
    host: text,
    needsConfirm: orElse(asBoolean, false),
    degraded: orElse(asBoolean, false),
    items: orElse(listOf(readCapability), []),
  },
  { updatedAt: readVersion, lastHost: orNull(asText), allowed: asBoolean },
)

const readSlot = recordReader<MiniprogSecretSlot>(
  { name: nonEmptyText, set: orElse(asBoolean, false), source: text },
  {
    label: givenName,
    reason,
    login: recordReader<{ host: string }>({ host: place }, {}),
  },
)

export const readSettings = recordReader<MiniprogSettings>(
  {
    orbelId: orElse(orNull(asText), null),
    orbels: orElse(
      listOf(recordReader<{ id: string; name: string }>({ id: nonEmptyText, name: text }, {})),
      [],
    ),
    modelId: orElse(orNull(asText), null),
    models: orElse(listOf(named), []),
    secrets: orElse(listOf(readSlot), []),
    savedSecretNames: someTexts,
    secretsAvailable: orElse(asBoolean, false),
  },
  {},
)

export const readTimer = recordReader<MiniprogTimer>(
  {
    name: nonEmptyText,
    cron: text,
    tz: text,
    kind: orElse((value) => oneOf(value, ['job', 'task']), 'task'),
  },
  {
    job: asText,
    goal: asText,
    nextRunAt: orNull(timeText),
    lastRunAt: orNull(timeText),
    lastStatus: orNull(asText),
    lastError: orNull(asText),
  },
)

export const readJobRun = recordReader<MiniprogJobRun>(
  {
    id: idText,
    job: text,
    createdAt: time,
    durationMs: number,
    status: orElse((value) => oneOf(value, ['ok', 'error']), 'ok'),
  },
  { timerName: asText, error: asText, resultPreview: asText, logs: texts },
)

const readQuestion = recordReader<MiniprogTaskQuestion>(
  {
    id: nonEmptyText,
    prompt: text,
    options: orElse(
      listOf(
        recordReader<MiniprogTaskQuestion['options'][number]>(
          { id: nonEmptyText, label: text },
          { description: asText },
        ),
      ),
      [],
    ),
  },
  { allowMultiple: asBoolean },
)

const STATUSES = ['queued', 'running', 'waiting_user', 'succeeded', 'failed', 'cancelled'] as const

export const readTask = recordReader<MiniprogTaskRun>(
  {
    runId: idText,
    status: (value) => oneOf(value, STATUSES),
    createdAt: time,
    goal: text,
    steps: number,
  },
  {
    origin: asText,
    budget: recordReader<NonNullable<MiniprogTaskRun['budget']>>(
      { maxSteps: number, maxMinutes: number },
      {},
    ),
    continues: finiteNumber,
    recipe: named,
    summary: asText,
    notes: asText,
    error: asText,
    progress: asText,
    paused: recordReader<NonNullable<MiniprogTaskRun['paused']>>(
      {
        reason: orElse((value) => oneOf(value, ['steps', 'time', 'interrupted']), 'interrupted'),
        addSteps: number,
        addMinutes: number,
      },
      {},
    ),
    pending: recordReader<NonNullable<MiniprogTaskRun['pending']>>(
      { id: idText, kind: text },
      { handoff: asPlainObject, questions: listOf(readQuestion) },
    ),
    sessionId: nonEmptyText,
    exclusive: asText,
  },
)

export const readBackup = recordReader<MiniprogBackup>(
  {
    path: nonEmptyText,
    at: time,
    reason: orElse(
      (value) => oneOf(value, ['auto', 'manual', 'pre-upgrade', 'pre-restore']),
      'manual',
    ),
    size: number,
  },
  {},
)

export const readSchedule = recordReader<MiniprogBackupSchedule>(
  {
    enabled: orElse(asBoolean, false),
    every: orElse((value) => oneOf(value, ['day', 'week']), 'day'),
    keep: number,
  },
  { lastRunAt: orNull(timeText), nextRunAt: orNull(timeText), lastError: orNull(asText) },
)

export const readPublisher = recordReader<MiniprogPublisher>(
  { handle: text, namespace: text, canChange: orElse(asBoolean, false) },
  { formerHandle: orNull(asText) },
)

const marketItem = {
  pkg: nonEmptyText,
  name,
  icon: orElse(lineOf(8), ''),
  version,
  tagline: orElse(reason, ''),
  taglineEn: orElse(reason, ''),
  installed: orElse(
    listOf(
      recordReader<MarketItem['installed'][number]>(
        {
          pkg: nonEmptyText,
          update: orElse(asBoolean, false),
          fromMarket: orElse(asBoolean, false),
          modified: orElse(asBoolean, false),
        },
        {},
      ),
    ),
    [],
  ),
}

export const readMarketItem = recordReader<MarketItem>(marketItem, {})

const readPermission = recordReader<MarketPermission>(
  { kind: (value) => oneOf(value, ['capability', 'vault', 'secret']), name: place },
  { reason },
)

const readSeed = recordReader<MarketItemDetail['seed']>({ files: number, rows: number }, {})

export const readMarketDetail = recordReader<MarketItemDetail>(
  {
    ...marketItem,
    readme: text,
    changelog: text,
    permissions: orElse(listOf(readPermission), []),
    seed: orElse(readSeed, { files: 0, rows: 0 }),
  },
  {},
)

const readShownPublisher = recordReader<ShownPublisher>(
  { kind: orElse((value) => oneOf(value, ['official', 'you', 'user']), 'unknown') },
  { ns: givenName },
)

const versionMark = {
  version,
  dataVersion: number,
  publisher: orElse(readShownPublisher, { kind: 'unknown' }),
}

export const readUpgradeReport = recordReader<MiniprogUpgradeReport>(
  {
    token: text,
    name,
    samePublisher: orElse(asBoolean, false),
    relation: orElse((value) => oneOf(value, ['reinstall']), 'other'),
    installed: recordReader<MiniprogUpgradeReport['installed']>(
      { ...versionMark, modified: orElse(asBoolean, false) },
      {},
    ),
    incoming: recordReader<MiniprogUpgradeReport['incoming']>(versionMark, {}),
    added: orElse(
      listOf(
        recordReader<MiniprogUpgradeReport['added'][number]>(
          {
            kind: (value) => oneOf(value, ['capability', 'domain', 'secret', 'vault']),
            name: place,
          },
          { reason },
        ),
      ),
      [],
    ),
    reach: orElse(
      recordReader<MiniprogUpgradeReport['reach']>(
        {
          dataFiles: number,
          secrets: orElse(listOf(givenName), []),
          domains: orElse(listOf(place), []),
        },
        {},
      ),
      { dataFiles: 0, secrets: [], domains: [] },
    ),
  },
  {
    blocked: nonEmptyText,
    resets: recordReader<NonNullable<MiniprogUpgradeReport['resets']>>(
      { grants: number, secretBindings: number, sessions: number },
      {},
    ),
  },
)

const readInstalled = recordReader<Exclude<MiniprogImportResult, { upgraded: true }>>(
  {
    name,
    pkg: text,
    files: number,
    dataFiles: number,
    dataSkipped: orElse(asBoolean, false),
    warnings: someTexts,
  },
  { upgraded: () => undefined },
)
const readUpgraded = recordReader<Extract<MiniprogImportResult, { upgraded: true }>>(
  { upgraded: onlyTrue, name, version },
  {},
)

export const readImportResult: Read<MiniprogImportResult> = (value) =>
  readUpgraded(value) ?? readInstalled(value)
