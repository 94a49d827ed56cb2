/*
 * Turns calls of the screens into requests to the mini-program service and its answers into
 * records. A method builds an address from encoded parts and sends it through the host; a refusal
 * is thrown as an error, and a good answer goes on to a reader, which either gives a record or has
 * the answer refused. Some answers are only cast to their type and pass unchecked. The client
 * keeps no state, and looks up what the host can do at the time of each call.
 */
import { NOT_JSON_ERROR } from '@/api/http/http-result'
import { MINIPROG_API_BASE, type MiniprogImportOptions } from '@/api/miniprog/requests'
import type { MobileClient } from '@/client/mobile-client'
import { listOf, type Read } from '@/foundation/values/record-reader'
import { MiniprogClientError, unsupported, unwrapHostResponse } from './client-error'
import {
  readApp,
  readBackup,
  readBundle,
  readGrant,
  readImportResult,
  readJobRun,
  readMarketDetail,
  readMarketItem,
  readPage,
  readPublisher,
  readReport,
  readSchedule,
  readSettings,
  readTask,
  readTimer,
  readUpgradeReport,
} from './record-readers'
import type {
  MiniprogBackupSchedule,
  MiniprogCallResult,
  MiniprogHostKind,
  MiniprogImportResult,
  MiniprogPageDocument,
  MiniprogSecretSlot,
  MiniprogTestReport,
  MiniprogTimer,
  ProgramVersion,
  VaultAccess,
} from './records'
import { isTaskOver } from './task-order'

/** The client, of which a build of the app may lack any of these. */
export type MiniprogClientHost = Partial<
  Pick<
    MobileClient,
    | 'miniprogRequest'
    | 'miniprogImportPackage'
    | 'miniprogMapTile'
    | 'miniprogOpenTaskChat'
    | 'cloudSecrets'
  >
>

/** An answer whose members are yet to be read. */
type Answer = Record<string, unknown>

/**
 * Whatever a caller or a user has named goes through this before it enters an address: "a/b"
 * becomes "a%2Fb" and stays one part of the path.
 */
const part = encodeURIComponent
const app = (pkg: string) => `/apps/${part(pkg)}`
const market = (pkg: string) => `/market/${part(pkg)}`
const task = (runId: string) => `/tasks/${part(runId)}`

/** Takes the one member of an answer that is asked for. */
const only =
  <Name extends string>(name: Name) =>
  <Value>(answer: Record<Name, Value>): Value =>
    answer[name]

/** The one member of an answer that is asked for, read by the rules for what it should be. */
const the =
  <Name extends string, Value>(name: Name, read: Read<Value>) =>
  (answer: Partial<Record<Name, unknown>>): Value =>
    orRefuse(read)(answer[name])

/** An answer that says nothing is like none. */
const orRefuse =
  <Value>(read: Read<Value>) =>
  (answer: unknown): Value => {
    // Only undefined means unreadable; null, false or an empty text would pass as values. The
    // error has the code and status of a request without an answer, so callers handle both alike.
    const value = read(answer)
    if (value !== undefined) return value
    throw new MiniprogClientError(NOT_JSON_ERROR, { status: 0, code: 'NETWORK_ERROR' })
  }

/** All that the screens ask of the mini-program service. Failures are `MiniprogClientError`s. */
export type MiniprogClient = ReturnType<typeof createMiniprogClient>

export function createMiniprogClient(host: MiniprogClientHost) {
  // The type parameter is a promise of the caller that nothing checks here. Where the shape
  // matters, the result has to go through a reader.
  async function request<Answer>(method: string, path: string, body?: unknown): Promise<Answer> {
    // Called without its host as `this`, so an implementation must not rely on it.
    const { miniprogRequest } = host
    if (!miniprogRequest) throw unsupported('Mini programs are not available in this app.')
    // The body is left out only when undefined; null or an empty object is sent.
    const sent = { method, path, ...(body !== undefined && { body }) }
    return unwrapHostResponse(await miniprogRequest(sent)) as Answer
  }
  // Fixes the method first and adds the base of the service to the path, so paths in here start
  // after that base.
  const call =
    (method: string) =>
    <Answer>(path: string, body?: unknown) =>
      request<Answer>(method, MINIPROG_API_BASE + path, body)
  const get = call('GET')
  const post = call('POST')
  const put = call('PUT')
  const remove = call('DELETE')

  return {
    // Odd records drop out of the list one by one, but an answer without a list is refused, so an
    // empty result does mean that there are no programs.
    list: () => get<Answer>('/apps').then(the('apps', listOf(readApp))),

    marketList: () => get<Answer>('/market').then(the('apps', listOf(readMarketItem))),
    marketDetail: (pkg: string) => get<Answer>(market(pkg)).then(the('app', readMarketDetail)),
    marketTrial: (pkg: string, page?: string) =>
      get<MiniprogPageDocument>(`${market(pkg)}/trial${page ? `?name=${part(page)}` : ''}`),
    // The member is taken as it comes, without a reader: if it were missing, the caller would get
    // undefined and no error.
    marketInstall: (pkg: string, body: { seed: boolean; as?: string }) =>
      post<{ app: { pkg: string } }>(`${market(pkg)}/install`, body).then(only('app')),
    marketUpgradeInfo: (pkg: string) =>
      get<Answer>(`${market(pkg)}/upgrade`).then(the('upgrade', readUpgradeReport)),
    marketUpgrade: (pkg: string, body: { token: string; acceptRisk: boolean }) =>
      post<{ app: { pkg: string } }>(`${market(pkg)}/upgrade`, body).then(only('app')),

    publisher: () => get<Answer>('/publisher').then(the('publisher', readPublisher)),
    setPublisher: (handle: string) =>
      put<Answer>('/publisher', { handle }).then(the('publisher', readPublisher)),

    // One answer holds both members, and either of them being unreadable fails the whole call. An
    // empty package name asks for the same as none.
    async backups(pkg?: string) {
      const query = pkg ? `?pkg=${part(pkg)}` : ''
      const answer = await get<Answer>(`/backup${query}`)
      return {
        schedule: the('schedule', readSchedule)(answer),
        backups: the('backups', listOf(readBackup))(answer),
      }
    },
    saveBackupSchedule: (
      change: Partial<Pick<MiniprogBackupSchedule, 'enabled' | 'every' | 'keep'>>,
    ) => put<Answer>('/backup', change).then(the('schedule', readSchedule)),
    backupNow: (pkg?: string) =>
      post<{ backedUp?: string[]; skipped?: number; errors?: string[] }>(
        '/backup',
        pkg ? { pkg } : {},
      ),
    restoreBackup: (path: string) => post<{ version: string }>('/backup/restore', { path }),

    // Here the answer itself is the record, so it goes to the reader whole and not by one of its
    // members.
    bundle: (pkg: string) => get<unknown>(app(pkg)).then(orRefuse(readBundle)),
    page: (pkg: string, name: string) =>
      get<unknown>(`${app(pkg)}/page?name=${part(name)}`).then(orRefuse(readPage)),
    call: (
      pkg: string,
      method: string,
      params: unknown,
      context: { tz: string; tzOffsetMinutes: number },
      updatedAt?: ProgramVersion,
    ) => post<MiniprogCallResult>(`${app(pkg)}/call`, { method, params, context, updatedAt }),

    listJobRuns: async (pkg: string) => {
      const runs = the('runs', listOf(readJobRun))(await get<Answer>(`${app(pkg)}/jobs`))
      // Newest first, hence b before a. The times are compared as text, which gives the right
      // order only while they share one format; an empty one comes last. Sorting in place is fine,
      // as the list was just made by the reader.
      return runs.sort((a, b) => compareTexts(b.createdAt, a.createdAt))
    },

    listTasks: (pkg: string) =>
      get<Answer>(`${app(pkg)}/tasks`).then(the('runs', listOf(readTask))),
    async activeTasks(pkg: string, exclusive?: string) {
      const query = exclusive ? `&exclusive=${part(exclusive)}` : ''
      const answer = await get<Answer>(`${app(pkg)}/tasks?active=1${query}`)
      const runs = the('runs', listOf(readTask))(answer)
      // The query already asks for this, and the filter holds to it even if the answer contains
      // more: runs that are over go, and with a key given, those with another key too. Without
      // one, all unfinished runs stay.
      return runs.filter((run) => !isTaskOver(run) && (!exclusive || run.exclusive === exclusive))
    },
    // A run that can't be read rejects the call, so callers that merely look for one must be ready
    // for an error.
    findTask: (pkg: string, key: string) =>
      get<Answer>(`${app(pkg)}/tasks?key=${part(key)}`).then(the('run', readTask)),
    getTask: (runId: string) => get<Answer>(task(runId)).then(the('run', readTask)),
    cancelTask: (runId: string) =>
      post<Answer>(`${task(runId)}/cancel`, {}).then(the('run', readTask)),
    // Both decisions go to the same address; "end" is told apart only by the body.
    resumeTask: (runId: string, decision: 'continue' | 'end') =>
      post<Answer>(`${task(runId)}/continue`, { decision }).then(the('run', readTask)),
    clearTasks: (pkg: string) => remove<{ runs: number; kept: number }>(`${app(pkg)}/tasks`),

    grant: (pkg: string, path: string, access: VaultAccess) =>
      post<Answer>(`${app(pkg)}/grants`, { path, access }).then(the('grants', listOf(readGrant))),
    // The path travels in the query and may hold any character: "My notes & more" becomes
    // "My%20notes%20%26%20more".
    revoke: (pkg: string, path: string) =>
      remove<Answer>(`${app(pkg)}/grants?path=${part(path)}`).then(
        the('grants', listOf(readGrant)),
      ),

    settings: (pkg: string) => get<unknown>(`${app(pkg)}/settings`).then(orRefuse(readSettings)),
    saveSettings: (
      pkg: string,
      change: {
        orbelId?: string | null
        modelId?: string | null
        /** Slot → saved secret; null for the one of the same name. */
        secretBindings?: Record<string, string | null>
      },
    ) => put<unknown>(`${app(pkg)}/settings`, change).then(orRefuse(readSettings)),
    secretStatus: (pkg: string) =>
      get<{ secrets: MiniprogSecretSlot[] }>(`${app(pkg)}/secrets`).then(only('secrets')),

    /** Into the account's own secrets, in place of one of that name. */
    async saveSecret(secret: { name: string; value: string; label?: string }): Promise<void> {
      const { cloudSecrets } = host
      if (!cloudSecrets) throw unsupported('Secrets are not available in this app.')
      // With `replace`, saving under a name in use overwrites that secret, and so the same call
      // serves for new and changed values.
      const result = await cloudSecrets({ op: 'create', input: { ...secret, replace: true } })
      if (!result.ok) throw new MiniprogClientError(result.error, result)
    },

    // The names are joined first and encoded together, so ["a", "b"] travels as "a%2Cb". An empty
    // list leaves the parameter out.
    capabilities: (pkg: string, hostKind: MiniprogHostKind, provides: string[] = []) =>
      get<unknown>(
        `${app(pkg)}/capabilities?host=${hostKind}${provides.length ? `&provides=${part(provides.join(','))}` : ''}`,
      ).then(orRefuse(readReport)),
    // Names the version whose list the user has read. A service that looks at versions can then
    // refuse with VERSION_CHANGED if the files are others by now, and the new list has to be asked
    // about.
    confirmHost: (pkg: string, hostKind: MiniprogHostKind, updatedAt: ProgramVersion) =>
      post<unknown>(`${app(pkg)}/capabilities`, { host: hostKind, updatedAt }),

    listTimers: (pkg: string) =>
      get<Answer>(`${app(pkg)}/timers`).then(the('timers', listOf(readTimer))),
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
      const { miniprogImportPackage } = host
      if (!miniprogImportPackage) throw unsupported('Import is not available in this app.')
      const answer = unwrapHostResponse(await miniprogImportPackage(options))
      // The presence of the key decides, not its value: without it the user chose no file, but an
      // unreadable value under it is a failure.
      return 'app' in answer ? the('app', readImportResult)(answer) : null
    },
    async exportPackage(): Promise<never> {
      throw unsupported('Export is not available in this app.')
    },

    async openTaskChat(sessionId: string): Promise<void> {
      // The one ability whose lack isn't reported: without it the call resolves and nothing opens.
      await host.miniprogOpenTaskChat?.(sessionId)
    },
    // Goes to the chat and not to the mini-program service, so it uses the full path and bypasses
    // the helpers that add the base.
    answer: (
      sessionId: string,
      interactionId: string,
      answers: { questionId: string; selectedOptionIds: string[] }[],
    ) =>
      request<unknown>(
        'POST',
        `/api/chat/sessions/${part(sessionId)}/interactions/${part(interactionId)}`,
        { answers },
      ),

    async mapTile(z: number, x: number, y: number): Promise<string> {
      const { miniprogMapTile } = host
      if (!miniprogMapTile) throw unsupported('Maps are not available in this app.')
      return unwrapHostResponse(await miniprogMapTile(z, x, y))
    },
  }
}

/**
 * Gives -1, 0 or 1 by plain character codes, independent of the language of the device; equal
 * texts give 0 and keep their order when sorted.
 */
const compareTexts = (a: string, b: string) => (a < b ? -1 : Number(a > b))
