import { MINIPROG_API_BASE, type MiniprogImportOptions } from '@/api/miniprog/miniprog-requests'
import type { MobileClient } from '@/client/mobile-client'
import { getClient } from '@/foundation/client-access'
import { MiniprogClientError, unsupported, unwrapHostResponse } from './client-error'
import type {
  MarketItem,
  MarketItemDetail,
  MiniprogAppRecord,
  MiniprogBackup,
  MiniprogBackupSchedule,
  MiniprogBundle,
  MiniprogCallResult,
  MiniprogCapabilityReport,
  MiniprogGrant,
  MiniprogHostKind,
  MiniprogImportResult,
  MiniprogJobRun,
  MiniprogPageDocument,
  MiniprogPublisher,
  MiniprogSecretSlot,
  MiniprogSettings,
  MiniprogTaskRun,
  MiniprogTestReport,
  MiniprogTimer,
  MiniprogUpgradeReport,
  VaultAccess,
} from './records'

/** A build of the app may lack any of these. */
type HostMembers = Partial<
  Pick<
    MobileClient,
    | 'miniprogRequest'
    | 'miniprogImportPackage'
    | 'miniprogMapTile'
    | 'miniprogOpenTaskChat'
    | 'cloudSecrets'
  >
>

/** Looked up for every call: the client may be a new one by then. */
const host = () => getClient() as HostMembers

async function requestMiniprog<Answer>(
  method: string,
  path: string,
  body?: unknown,
): Promise<Answer> {
  const { miniprogRequest } = host()
  if (!miniprogRequest) throw unsupported('Mini programs are not available in this app.')
  const request = { method, path, ...(body !== undefined && { body }) }
  return unwrapHostResponse(await miniprogRequest(request)) as Answer
}

const call =
  (method: string) =>
  <Answer>(path: string, body?: unknown) =>
    requestMiniprog<Answer>(method, MINIPROG_API_BASE + path, body)

const get = call('GET')
const post = call('POST')
const put = call('PUT')
const remove = call('DELETE')

const part = encodeURIComponent
const app = (pkg: string) => `/apps/${part(pkg)}`
const market = (pkg: string) => `/market/${part(pkg)}`
const task = (runId: string) => `/tasks/${part(runId)}`

const isOver = ({ status }: MiniprogTaskRun) =>
  status === 'succeeded' || status === 'failed' || status === 'cancelled'

/** Takes the one member of an answer that is asked for. */
const only =
  <Name extends string>(name: Name) =>
  <Value>(answer: Record<Name, Value>): Value =>
    answer[name]

/** All that the screens ask of the mini-program service. Failures are `MiniprogClientError`s. */
export const MiniprogClient = {
  list: () => get<{ apps: MiniprogAppRecord[] }>('/apps').then(only('apps')),

  marketList: () => get<{ apps: MarketItem[] }>('/market').then(only('apps')),
  marketDetail: (pkg: string) => get<{ app: MarketItemDetail }>(market(pkg)).then(only('app')),
  marketTrial: (pkg: string, page?: string) =>
    get<MiniprogPageDocument>(`${market(pkg)}/trial${page ? `?name=${part(page)}` : ''}`),
  marketInstall: (pkg: string, body: { seed: boolean; as?: string }) =>
    post<{ app: { pkg: string } }>(`${market(pkg)}/install`, body).then(only('app')),
  marketUpgradeInfo: (pkg: string) =>
    get<{ upgrade: MiniprogUpgradeReport }>(`${market(pkg)}/upgrade`).then(only('upgrade')),
  marketUpgrade: (pkg: string, body: { token: string; acceptRisk: boolean }) =>
    post<{ app: { pkg: string } }>(`${market(pkg)}/upgrade`, body).then(only('app')),

  publisher: () => get<{ publisher: MiniprogPublisher }>('/publisher').then(only('publisher')),
  setPublisher: (handle: string) =>
    put<{ publisher: MiniprogPublisher }>('/publisher', { handle }).then(only('publisher')),

  backups: (pkg?: string) =>
    get<{ schedule: MiniprogBackupSchedule; backups: MiniprogBackup[] }>(
      `/backup${pkg ? `?pkg=${part(pkg)}` : ''}`,
    ),
  saveBackupSchedule: (
    change: Partial<Pick<MiniprogBackupSchedule, 'enabled' | 'every' | 'keep'>>,
  ) => put<{ schedule: MiniprogBackupSchedule }>('/backup', change).then(only('schedule')),
  backupNow: (pkg?: string) =>
    post<{ backedUp?: string[]; skipped?: number; errors?: string[] }>(
      '/backup',
      pkg ? { pkg } : {},
    ),
  restoreBackup: (path: string) => post<{ version: string }>('/backup/restore', { path }),

  bundle: (pkg: string) => get<MiniprogBundle>(app(pkg)),
  page: (pkg: string, name: string) =>
    get<MiniprogPageDocument>(`${app(pkg)}/page?name=${part(name)}`),
  call: (
    pkg: string,
    method: string,
    params: unknown,
    context: { tz: string; tzOffsetMinutes: number },
  ) => post<MiniprogCallResult>(`${app(pkg)}/call`, { method, params, context }),

  listJobRuns: (pkg: string) =>
    get<{ runs: MiniprogJobRun[] }>(`${app(pkg)}/jobs`).then(({ runs }) =>
      [...runs].sort((a, b) => compareTexts(b.createdAt, a.createdAt)),
    ),

  listTasks: (pkg: string) =>
    get<{ runs: MiniprogTaskRun[] }>(`${app(pkg)}/tasks`).then(only('runs')),
  async activeTasks(pkg: string, exclusive?: string) {
    const query = exclusive ? `&exclusive=${part(exclusive)}` : ''
    const { runs } = await get<{ runs: MiniprogTaskRun[] }>(`${app(pkg)}/tasks?active=1${query}`)
    return runs.filter((run) => !isOver(run) && (!exclusive || run.exclusive === exclusive))
  },
  findTask: (pkg: string, key: string) =>
    get<{ run: MiniprogTaskRun }>(`${app(pkg)}/tasks?key=${part(key)}`).then(only('run')),
  getTask: (runId: string) => get<{ run: MiniprogTaskRun }>(task(runId)).then(only('run')),
  cancelTask: (runId: string) =>
    post<{ run: MiniprogTaskRun }>(`${task(runId)}/cancel`, {}).then(only('run')),
  resumeTask: (runId: string, decision: 'continue' | 'end') =>
    post<{ run: MiniprogTaskRun }>(`${task(runId)}/continue`, { decision }).then(only('run')),
  clearTasks: (pkg: string) => remove<{ runs: number; kept: number }>(`${app(pkg)}/tasks`),

  grant: (pkg: string, path: string, access: VaultAccess) =>
    post<{ grants: MiniprogGrant[] }>(`${app(pkg)}/grants`, { path, access }).then(only('grants')),
  revoke: (pkg: string, path: string) =>
    remove<{ grants: MiniprogGrant[] }>(`${app(pkg)}/grants?path=${part(path)}`).then(
      only('grants'),
    ),

  settings: (pkg: string) => get<MiniprogSettings>(`${app(pkg)}/settings`),
  saveSettings: (
    pkg: string,
    change: {
      orbelId?: string | null
      modelId?: string | null
      /** Slot → saved secret; null for the one of the same name. */
      secretBindings?: Record<string, string | null>
    },
  ) => put<MiniprogSettings>(`${app(pkg)}/settings`, change),
  secretStatus: (pkg: string) =>
    get<{ secrets: MiniprogSecretSlot[] }>(`${app(pkg)}/secrets`).then(only('secrets')),

  /** Into the account's own secrets, in place of one of that name. */
  async saveSecret(secret: { name: string; value: string; label?: string }): Promise<void> {
    const { cloudSecrets } = host()
    if (!cloudSecrets) throw unsupported('Secrets are not available in this app.')
    const result = await cloudSecrets({ op: 'create', input: { ...secret, replace: true } })
    if (!result.ok) throw new MiniprogClientError(result.error, result)
  },

  capabilities: (pkg: string, hostKind: MiniprogHostKind, provides: string[] = []) =>
    get<MiniprogCapabilityReport>(
      `${app(pkg)}/capabilities?host=${hostKind}${provides.length ? `&provides=${part(provides.join(','))}` : ''}`,
    ),
  confirmHost: (pkg: string, hostKind: MiniprogHostKind) =>
    post<unknown>(`${app(pkg)}/capabilities`, { host: hostKind }),

  listTimers: (pkg: string) =>
    get<{ timers: MiniprogTimer[] }>(`${app(pkg)}/timers`).then(only('timers')),
  setTimer: (pkg: string, timer: Partial<MiniprogTimer>) =>
    post<{ timer: MiniprogTimer }>(`${app(pkg)}/timers`, timer).then(only('timer')),
  removeTimer: (pkg: string, name: string) =>
    remove<unknown>(`${app(pkg)}/timers?name=${part(name)}`),

  clearData: (pkg: string) => remove<{ dataFiles: number }>(`${app(pkg)}/data`),
  deleteApp: (pkg: string, keepData = false) =>
    remove<unknown>(`${app(pkg)}${keepData ? '?keepData=1' : ''}`),
  test: (pkg: string) => post<MiniprogTestReport>(`${app(pkg)}/test`, {}),

  /** Null when the user chose no file. */
  async importPackage(options?: MiniprogImportOptions): Promise<MiniprogImportResult | null> {
    const { miniprogImportPackage } = host()
    if (!miniprogImportPackage) throw unsupported('Import is not available in this app.')
    const answer = unwrapHostResponse(await miniprogImportPackage(options))
    return 'app' in answer ? ((answer.app as MiniprogImportResult | undefined) ?? null) : null
  },
  async exportPackage(): Promise<never> {
    throw unsupported('Export is not available in this app.')
  },

  async openTaskChat(sessionId: string): Promise<void> {
    await host().miniprogOpenTaskChat?.(sessionId)
  },
  answer: (
    sessionId: string,
    interactionId: string,
    answers: { questionId: string; selectedOptionIds: string[] }[],
  ) =>
    requestMiniprog<unknown>(
      'POST',
      `/api/chat/sessions/${part(sessionId)}/interactions/${part(interactionId)}`,
      { answers },
    ),

  async mapTile(z: number, x: number, y: number): Promise<string> {
    const { miniprogMapTile } = host()
    if (!miniprogMapTile) throw unsupported('Maps are not available in this app.')
    return unwrapHostResponse(await miniprogMapTile(z, x, y))
  },
}

const compareTexts = (a: string, b: string) => (a < b ? -1 : Number(a > b))
