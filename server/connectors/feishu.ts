import { randomInt } from 'node:crypto'
import type { FeishuConnector, FeishuGroup } from '@/api/connectors/im-connectors'
import { ApiError } from '../core/api-error'
import type { ChannelStore, Outlet } from './channels'

const BIND_CODE_MS = 10 * 60_000
const CONNECT_MS = 3000

const NO_DIGITS = { bindCode: undefined, bindCodeExpiresAt: undefined }

/** Connects orbels to bots in Feishu, whose owner and groups a person plays. */
export class FeishuBots {
  constructor(
    private readonly channels: ChannelStore,
    private readonly pace: number,
  ) {}

  connect(outlet: Outlet, appId: string): FeishuConnector {
    if (!/^cli_\w+$/.test(appId)) {
      throw new ApiError(400, 'Feishu knows no app with this App ID', 'FEISHU_APP_UNKNOWN')
    }
    const { channels, orbel } = outlet
    const isSameApp = channels.feishu?.appId === appId
    const connector: FeishuConnector = {
      ownerBound: false,
      capabilities: { vault: 'off', groups: false, groupLevel: 'mention' },
      ...(isSameApp && channels.feishu),
      status: 'active',
      connectedAt: undefined,
      appId,
      botName: `${orbel.name} Bot`,
    }
    channels.feishu = connector
    if (!connector.ownerBound) this.renewBindCode(outlet)
    outlet.save()
    setTimeout(() => {
      connector.connectedAt = new Date().toISOString()
      outlet.save()
    }, CONNECT_MS * this.pace).unref()
    return connector
  }

  /** As it is now: digits that nobody has sent in time are worth nothing. */
  connectorOf({ channels: { feishu }, save }: Outlet): FeishuConnector | null {
    if (feishu?.bindCodeExpiresAt && Date.parse(feishu.bindCodeExpiresAt) < Date.now()) {
      Object.assign(feishu, NO_DIGITS)
      save()
    }
    return feishu
  }

  /** Whoever sends these digits next owns the bot. */
  renewBindCode(outlet: Outlet): FeishuConnector {
    const { feishu } = outlet.channels
    if (!feishu) throw new ApiError(404, 'Feishu is not connected', 'CONNECTOR_NOT_FOUND')
    feishu.ownerBound = false
    feishu.bindCode = String(randomInt(100_000, 1_000_000))
    feishu.bindCodeExpiresAt = new Date(Date.now() + BIND_CODE_MS).toISOString()
    outlet.save()
    return feishu
  }

  changeGroup({ channels, save }: Outlet, chatId: string, patch: Partial<FeishuGroup>) {
    const group = channels.groups.find((known) => known.chatId === chatId)
    if (!group) throw new ApiError(404, 'That group is gone', 'GROUP_NOT_FOUND')
    Object.assign(group, patch)
    save()
    return channels.groups
  }

  /** What people in Feishu do. */
  play(outlet: Outlet, act: string, text: string): void {
    const feishu = this.connectorOf(outlet)
    if (!feishu) return
    if (act === 'lapse') feishu.status = 'expired'
    if (act === 'group' && text) this.speakInGroup(outlet, text)
    if (act === 'write' && text) {
      if (text === feishu.bindCode) {
        Object.assign(feishu, NO_DIGITS, { ownerBound: true })
      } else if (feishu.ownerBound) this.channels.hearOwner(outlet, 'feishu', text)
    }
    outlet.save()
  }

  /** The first word in a group makes it known; the orbel hears it only where its owner has agreed. */
  private speakInGroup(outlet: Outlet, name: string): void {
    const { groups, feishu } = outlet.channels
    const known = groups.find((group) => group.name === name)
    const group = known ?? { chatId: `oc_${randomInt(1e9)}`, name, enabled: true }
    if (!known) groups.push(group)
    group.lastMessageAt = new Date().toISOString()
    if (!feishu?.capabilities.groups || !group.enabled) return
    const chat = this.channels.chatOf(outlet, 'feishu', group.sessionId, name)
    group.sessionId = chat.id
    this.channels.hear(outlet, chat, 'Hello!', () => {})
  }
}
