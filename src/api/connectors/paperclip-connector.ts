import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import {
  idText,
  listOf,
  nonEmptyText,
  orElse,
  orNull,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import type { Method } from '../http/request'
import { CloudOrbelApiError } from '../orbels/cloud-orbel-request'
import { requestConnector, requiredRecord } from './connector-request'

/** What the user decides about an orbel's part in a Paperclip workspace. */
export interface PaperclipSettings {
  enabled: boolean
  inboundEnabled: boolean
  outboundEnabled: boolean
  allowCreateIssues: boolean
  /** What becomes of an issue after the orbel's reply. */
  autoDisposition: 'done' | 'handback'
  dailyWakeLimit: number
  perIssueDailyWakeLimit: number
  dailyActionLimit: number
  maxCommentChars: number
  /** Empty lists allow anybody. */
  allowedRequesterIds: string[]
  allowedTargetAgentIds: string[]
  laneModelId?: string | null
  /** Present only when the server gives each issue a lane. */
  ownerNotifyMode?: 'decisions' | 'always' | 'never'
}

/** The connection of an orbel to the user's own Paperclip; the settings come once it is active. */
export interface PaperclipConnector extends Partial<PaperclipSettings> {
  id: string
  /** "pending", "joining", "active", or another word of the server. */
  status: string
  baseUrl?: string
  origin?: string
  originAllowed?: boolean
  provision?: { approvalUrl?: string }
  join?: { expiresAt?: string }
  companyId?: string
  companyName?: string
  agentId?: string
  agentName?: string
  /** The last characters of the key and of the token. */
  apiKeyHint?: string
  inboundTokenHint?: string
  webhookUrl?: string
  tokenRotation?: { previousExpiresAt?: string }
  lastWakeAt?: string
  lastError?: string
  lastErrorAt?: string
  usage?: { wakesToday: number; actionsToday: number }
  /** The rules in force, for showing. */
  boundaries?: { key: string; kind: 'fixed' | 'configured'; params?: Record<string, unknown> }[]
}

export interface PaperclipEvent {
  id: string
  createdAt: string
  kind: string
  summary: string
}

/** Paperclip wakes the orbel with this token, which the server shows only once. */
export interface PaperclipToken {
  connector: PaperclipConnector
  inboundToken: string
}

const readConnector = recordReader<PaperclipConnector>(
  { id: orElse(idText, ''), status: orElse(asText, '') },
  {
    baseUrl: asText,
    origin: nonEmptyText,
    originAllowed: asBoolean,
    provision: recordReader<{ approvalUrl?: string }>({}, { approvalUrl: asText }),
    join: recordReader<{ expiresAt?: string }>({}, { expiresAt: timeText }),
    companyId: asText,
    companyName: asText,
    agentId: asText,
    agentName: asText,
    apiKeyHint: asText,
    inboundTokenHint: asText,
    webhookUrl: asText,
    tokenRotation: recordReader<{ previousExpiresAt?: string }>(
      {},
      { previousExpiresAt: timeText },
    ),
    lastWakeAt: timeText,
    lastError: asText,
    lastErrorAt: timeText,
    usage: recordReader<{ wakesToday: number; actionsToday: number }>(
      { wakesToday: orElse(finiteNumber, 0), actionsToday: orElse(finiteNumber, 0) },
      {},
    ),
    boundaries: listOf(
      recordReader<NonNullable<PaperclipConnector['boundaries']>[number]>(
        { key: nonEmptyText, kind: (value) => (value === 'fixed' ? value : 'configured') },
        { params: asPlainObject },
      ),
    ),
    enabled: asBoolean,
    inboundEnabled: asBoolean,
    outboundEnabled: asBoolean,
    allowCreateIssues: asBoolean,
    autoDisposition: (value) => oneOf(value, ['done', 'handback']),
    dailyWakeLimit: finiteNumber,
    perIssueDailyWakeLimit: finiteNumber,
    dailyActionLimit: finiteNumber,
    maxCommentChars: finiteNumber,
    allowedRequesterIds: listOf(asText),
    allowedTargetAgentIds: listOf(asText),
    laneModelId: orNull(asText),
    ownerNotifyMode: (value) => oneOf(value, ['decisions', 'always', 'never']),
  },
)

const readEvents = listOf(
  recordReader<PaperclipEvent>(
    {
      id: idText,
      createdAt: orElse(timeText, ''),
      kind: orElse(asText, ''),
      summary: orElse(asText, ''),
    },
    {},
  ),
)

function requestPaperclip(
  auth: CloudAuth,
  method: Method,
  orbelId: string,
  path = '',
  body?: object,
): Promise<JsonObject> {
  return requestConnector(auth, method, orbelId, `/paperclip${path}`, body)
}

function readToken(answer: JsonObject, what: string): PaperclipToken {
  const connector = requiredRecord(answer, 'connector', readConnector, what)
  const inboundToken = asText(answer.inboundToken)
  if (inboundToken !== undefined) return { connector, inboundToken }
  throw new CloudOrbelApiError(`Invalid ${what} response.`, 0)
}

export async function fetchPaperclipConnector(
  auth: CloudAuth,
  orbelId: string,
): Promise<{ connector: PaperclipConnector | null; events: PaperclipEvent[] }> {
  const answer = await requestPaperclip(auth, 'GET', orbelId)
  const connector = readConnector(answer.connector)
  // Some services give a connector that isn't there a status of its own.
  const isThere = connector && connector.status !== 'none'
  return { connector: isThere ? connector : null, events: readEvents(answer.events) ?? [] }
}

export async function patchPaperclipSettings(
  auth: CloudAuth,
  orbelId: string,
  settings: Partial<PaperclipSettings>,
): Promise<PaperclipConnector> {
  const answer = await requestPaperclip(auth, 'PATCH', orbelId, '', settings)
  return requiredRecord(answer, 'connector', readConnector, 'Paperclip settings')
}

export async function removePaperclipConnector(auth: CloudAuth, orbelId: string): Promise<void> {
  await requestPaperclip(auth, 'DELETE', orbelId)
}

/** Has the user approve the connection once in Paperclip. */
export async function postPaperclipProvision(
  auth: CloudAuth,
  orbelId: string,
  body: { baseUrl: string },
): Promise<PaperclipConnector> {
  const answer = await requestPaperclip(auth, 'POST', orbelId, '/provision', body)
  return requiredRecord(answer, 'connector', readConnector, 'Paperclip provision')
}

interface PaperclipProvision {
  status: string
  companies: { id: string; name: string }[]
}

const readCompanies = listOf(
  recordReader<{ id: string; name: string }>({ id: idText, name: orElse(asText, '') }, {}),
)

export async function fetchPaperclipProvision(
  auth: CloudAuth,
  orbelId: string,
): Promise<PaperclipProvision> {
  const { status, companies } = await requestPaperclip(auth, 'GET', orbelId, '/provision')
  return { status: asText(status) ?? '', companies: readCompanies(companies) ?? [] }
}

/** After the approval: makes the agent in the chosen company. */
export async function putPaperclipProvision(
  auth: CloudAuth,
  orbelId: string,
  body: { companyId: string; agentName: string },
): Promise<PaperclipConnector> {
  const answer = await requestPaperclip(auth, 'PUT', orbelId, '/provision', body)
  return requiredRecord(answer, 'connector', readConnector, 'Paperclip provision')
}

export async function removePaperclipProvision(auth: CloudAuth, orbelId: string): Promise<void> {
  await requestPaperclip(auth, 'DELETE', orbelId, '/provision')
}

/** Connects an agent that exists in Paperclip, by its key. */
export async function postPaperclipManualConnect(
  auth: CloudAuth,
  orbelId: string,
  body: { baseUrl: string; apiKey: string },
): Promise<PaperclipToken> {
  const answer = await requestPaperclip(auth, 'POST', orbelId, '/manual', body)
  return readToken(answer, 'Paperclip manual connect')
}

export async function postPaperclipTokenRotation(
  auth: CloudAuth,
  orbelId: string,
): Promise<PaperclipToken> {
  const answer = await requestPaperclip(auth, 'POST', orbelId, '/token', {})
  return readToken(answer, 'Paperclip token')
}

/** Asks to join by an invite link; somebody in Paperclip has to agree. */
export async function postPaperclipJoin(
  auth: CloudAuth,
  orbelId: string,
  body: { inviteUrl: string },
): Promise<PaperclipConnector> {
  const answer = await requestPaperclip(auth, 'POST', orbelId, '/join', body)
  return requiredRecord(answer, 'connector', readConnector, 'Paperclip join')
}

export async function fetchPaperclipJoin(
  auth: CloudAuth,
  orbelId: string,
): Promise<{ status: string; connector: PaperclipConnector | null }> {
  const { status, connector } = await requestPaperclip(auth, 'GET', orbelId, '/join')
  return { status: asText(status) || 'none', connector: readConnector(connector) ?? null }
}

export async function removePaperclipJoin(auth: CloudAuth, orbelId: string): Promise<void> {
  await requestPaperclip(auth, 'DELETE', orbelId, '/join')
}

export async function postPaperclipTest(
  auth: CloudAuth,
  orbelId: string,
): Promise<PaperclipConnector> {
  const answer = await requestPaperclip(auth, 'POST', orbelId, '/test', {})
  return requiredRecord(answer, 'connector', readConnector, 'Paperclip test')
}
