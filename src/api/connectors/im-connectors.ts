import { asBoolean, asPlainObject, asText, oneOf } from '@/foundation/values/json-values'
import {
  idText,
  listOf,
  nonEmptyText,
  orElse,
  orNull,
  type Read,
  recordReader,
  timeText,
} from '@/foundation/values/record-reader'
import type { CloudAuth } from '../http/client-headers'
import { CloudOrbelApiError } from '../orbels/cloud-orbel-request'
import { requestConnector, requiredRecord } from './connector-request'

/** The server holds the question about a WeChat login until there is news. */
const LOGIN_TIME_LIMIT_MS = 40_000

export type ImKind = 'wechat' | 'feishu'

/** Reply in a group when mentioned, when addressed in any way, or whenever it helps. */
export type ImReplyLevel = 'mention' | 'addressed' | 'proactive'

export interface ImCapabilities {
  /** What the orbel may do with the user's notes in this channel. */
  vault: 'off' | 'read' | 'write'
  /** Present only when the server offers group chats. */
  groups?: boolean
  /** Of groups without a level of their own. */
  groupLevel?: ImReplyLevel
}

interface ImConnector {
  /** "active", "expired", or another word of the server. */
  status: string
  lastInboundAt?: string
  lastOutboundAt?: string
  lastError?: string
  lastErrorAt?: string
  /** The conversation in the channel, which the app shows read-only. */
  sessionId?: string
  capabilities: ImCapabilities
}

export interface WechatConnector extends ImConnector {
  /** WeChat closed the session; the server tries again after this time. */
  pausedUntil?: string
  botHint?: string
}

export interface FeishuConnector extends ImConnector {
  connectedAt?: string
  ownerBound: boolean
  /** Whoever sends the bot these digits becomes its owner. */
  bindCode?: string
  bindCodeExpiresAt?: string
  botName?: string
  appId?: string
}

export interface FeishuGroup {
  chatId: string
  name?: string
  enabled: boolean
  /** Absent: as the connector says. */
  level?: ImReplyLevel | null
  sessionId?: string
  lastMessageAt?: string
}

export interface ImConnectorsState {
  wechat: { enabled: boolean; connector: WechatConnector | null }
  feishu: { enabled: boolean; connector: FeishuConnector | null; groups: FeishuGroup[] }
}

/** One attempt to bind a WeChat account. */
export interface WechatLogin {
  id: string
  status: 'wait' | 'scanned' | 'need_verify' | 'confirmed' | 'expired' | 'failed'
  /** The QR code to scan, as SVG. */
  qrSvg?: string
  error?: string
}

const readLevel: Read<ImReplyLevel> = (value) => oneOf(value, ['mention', 'addressed', 'proactive'])

const readCapabilities = recordReader<ImCapabilities>(
  { vault: orElse((value) => oneOf(value, ['off', 'read', 'write']), 'off') },
  { groups: asBoolean, groupLevel: readLevel },
)

const REQUIRED = {
  status: orElse(asText, ''),
  capabilities: (value: unknown) => readCapabilities(asPlainObject(value) ?? {}),
}
const OPTIONAL = {
  lastInboundAt: timeText,
  lastOutboundAt: timeText,
  lastError: nonEmptyText,
  lastErrorAt: timeText,
  sessionId: nonEmptyText,
}

/** The connector of each kind. */
interface ImConnectorOf {
  wechat: WechatConnector
  feishu: FeishuConnector
}

const READERS: { [Kind in ImKind]: Read<ImConnectorOf[Kind]> } = {
  wechat: recordReader<WechatConnector>(REQUIRED, {
    ...OPTIONAL,
    pausedUntil: timeText,
    botHint: asText,
  }),
  feishu: recordReader<FeishuConnector>(
    { ...REQUIRED, ownerBound: (value) => value === true },
    {
      ...OPTIONAL,
      connectedAt: timeText,
      bindCode: nonEmptyText,
      bindCodeExpiresAt: timeText,
      botName: asText,
      appId: asText,
    },
  ),
}

const readGroups = listOf(
  recordReader<FeishuGroup>(
    { chatId: nonEmptyText, enabled: (value) => value === true },
    {
      name: asText,
      level: orNull(readLevel),
      sessionId: nonEmptyText,
      lastMessageAt: timeText,
    },
  ),
)

const readLogin = recordReader<WechatLogin>(
  {
    id: idText,
    status: orElse(
      (value) => oneOf(value, ['scanned', 'need_verify', 'confirmed', 'expired', 'failed']),
      'wait',
    ),
  },
  { qrSvg: nonEmptyText, error: nonEmptyText },
)

export function isTerminalWechatLoginStatus(status: string): boolean {
  return status === 'confirmed' || status === 'expired' || status === 'failed'
}

/** The channels of an orbel to WeChat and Feishu. */
export interface ImConnectorsFacade {
  get(orbelId: string): Promise<ImConnectorsState>
  startWechat(orbelId: string): Promise<WechatLogin>
  /** Answers when the status has changed. */
  pollWechat(orbelId: string, loginId: string): Promise<WechatLogin>
  /** The digits that WeChat shows on the phone. */
  submitWechatCode(orbelId: string, loginId: string, code: string): Promise<WechatLogin>
  connectFeishu(orbelId: string, appId: string, appSecret: string): Promise<FeishuConnector>
  renewFeishuBindCode(orbelId: string): Promise<FeishuConnector>
  setCapabilities<Kind extends ImKind>(
    orbelId: string,
    kind: Kind,
    capabilities: Partial<ImCapabilities>,
  ): Promise<ImConnectorOf[Kind]>
  updateFeishuGroup(
    orbelId: string,
    chatId: string,
    patch: Partial<Pick<FeishuGroup, 'enabled' | 'level'>>,
  ): Promise<FeishuGroup[]>
  disconnect(orbelId: string, kind: ImKind): Promise<void>
}

/** `requireAuth` is asked at each call and throws when nobody is signed in. */
export function createImConnectorsFacade(requireAuth: () => CloudAuth): ImConnectorsFacade {
  const loginPath = (loginId: string) => `/im/wechat/login/${encodeURIComponent(loginId)}`

  return {
    async get(orbelId) {
      const answer = await requestConnector(requireAuth(), 'GET', orbelId, '/im')
      const wechat = asPlainObject(answer.wechat)
      const feishu = asPlainObject(answer.feishu)
      return {
        wechat: {
          enabled: Boolean(wechat?.enabled),
          connector: READERS.wechat(wechat?.connector) ?? null,
        },
        feishu: {
          enabled: Boolean(feishu?.enabled),
          connector: READERS.feishu(feishu?.connector) ?? null,
          groups: readGroups(feishu?.groups) ?? [],
        },
      }
    },

    async startWechat(orbelId) {
      const answer = await requestConnector(requireAuth(), 'POST', orbelId, '/im/wechat/login', {})
      return requiredRecord(answer, 'login', readLogin, 'WeChat binding')
    },

    async pollWechat(orbelId, loginId) {
      const answer = await requestConnector(
        requireAuth(),
        'GET',
        orbelId,
        loginPath(loginId),
        undefined,
        LOGIN_TIME_LIMIT_MS,
      )
      return requiredRecord(answer, 'login', readLogin, 'WeChat binding')
    },

    async submitWechatCode(orbelId, loginId, code) {
      const path = loginPath(loginId)
      const answer = await requestConnector(requireAuth(), 'POST', orbelId, path, { code })
      return requiredRecord(answer, 'login', readLogin, 'WeChat binding')
    },

    async connectFeishu(orbelId, appId, appSecret) {
      const body = { appId, appSecret }
      const answer = await requestConnector(requireAuth(), 'POST', orbelId, '/im/feishu', body)
      return requiredRecord(answer, 'connector', READERS.feishu, 'Feishu connect')
    },

    async renewFeishuBindCode(orbelId) {
      const path = '/im/feishu/bind-code'
      const answer = await requestConnector(requireAuth(), 'POST', orbelId, path, {})
      return requiredRecord(answer, 'connector', READERS.feishu, 'Feishu bind code')
    },

    async setCapabilities(orbelId, kind, capabilities) {
      const body = { capabilities }
      const answer = await requestConnector(requireAuth(), 'PATCH', orbelId, `/im/${kind}`, body)
      return requiredRecord(answer, 'connector', READERS[kind], 'IM capabilities')
    },

    async updateFeishuGroup(orbelId, chatId, patch) {
      const path = `/im/feishu/groups/${encodeURIComponent(chatId)}`
      const answer = await requestConnector(requireAuth(), 'PATCH', orbelId, path, patch)
      const groups = readGroups(answer.groups)
      if (groups) return groups
      throw new CloudOrbelApiError('Invalid Feishu group response.', 0)
    },

    async disconnect(orbelId, kind) {
      await requestConnector(requireAuth(), 'DELETE', orbelId, `/im/${kind}`)
    },
  }
}
