import { randomUUID } from 'node:crypto'
import type { FeishuConnector, FeishuGroup, WechatConnector } from '@/api/connectors/im-connectors'
import type { OrbelLane } from '@/api/connectors/orbel-lanes'
import type { Account } from '../account/accounts'
import type { Chat } from '../chats/record'
import type { ServerCore } from '../core/server-core'
import { orbelRecordName } from '../orbels/orbel-records'
import type { OrbelStore, StoredOrbel } from '../orbels/orbel-store'
import type { StoredPaperclip } from './paperclip-rules'

/** Everything through which one orbel can be reached from outside. */
export interface Channels {
  /** Who knows it may play the other side of these channels. */
  key: string
  wechat: WechatConnector | null
  feishu: FeishuConnector | null
  groups: FeishuGroup[]
  paperclip: StoredPaperclip | null
  lanes: OrbelLane[]
}

/** An orbel with its channels and its owner. */
export interface Outlet {
  account: Account
  orbel: StoredOrbel
  channels: Channels
  save(): void
}

const MESSENGERS = { wechat: 'WeChat', feishu: 'Feishu' }

export class ChannelStore {
  constructor(
    private readonly core: ServerCore,
    private readonly orbels: OrbelStore,
  ) {}

  of(account: Account, orbelId: string): Outlet {
    const orbel = this.orbels.get(account, orbelId)
    const name = orbelRecordName(account.id, orbel.id, 'channels')
    const record = this.core.state.record<Channels>(name, () => ({
      key: randomUUID(),
      wechat: null,
      feishu: null,
      groups: [],
      paperclip: null,
      lanes: [],
    }))
    return { account, orbel, channels: record.value, save: () => record.save() }
  }

  find(isWanted: (channels: Channels) => boolean): Outlet | undefined {
    for (const account of this.core.accounts.all()) {
      for (const { id } of this.orbels.all(account)) {
        const name = orbelRecordName(account.id, id, 'channels')
        const known = this.core.state.find<Channels>(name)
        if (known && isWanted(known.value)) return this.of(account, id)
      }
    }
    return undefined
  }

  /** Those of the orbel that holds the chat. */
  around({ accountId, orbelId = '' }: Chat): Channels | undefined {
    const name = orbelRecordName(accountId, orbelId, 'channels')
    return this.core.state.find<Channels>(name)?.value
  }

  /** The chat that a channel leads; it stays out of the list of chats. */
  chatOf(
    { account, orbel }: Outlet,
    lane: 'wechat' | 'feishu' | 'paperclip',
    chatId: string | undefined,
    title: string,
  ): Chat {
    const known = this.core.chats.all(account.id).find(({ id }) => id === chatId)
    const about = { title, orbelId: orbel.id, unlisted: true, lane } as const
    return known ?? this.core.chats.create(account.id, about)
  }

  /** What the owner writes to an orbel in a messenger, where it answers too. */
  hearOwner(outlet: Outlet, messenger: keyof typeof MESSENGERS, text: string): void {
    const connector = outlet.channels[messenger]
    if (!connector) return
    const title = `${outlet.orbel.name} · ${MESSENGERS[messenger]}`
    const chat = this.chatOf(outlet, messenger, connector.sessionId, title)
    connector.sessionId = chat.id
    connector.lastInboundAt = new Date().toISOString()
    this.hear(outlet, chat, text, () => {
      connector.lastOutboundAt = new Date().toISOString()
      outlet.save()
    })
  }

  /** Lets the orbel answer what somebody has written; `onAnswered` hears when it is done. */
  hear({ account }: Outlet, chat: Chat, text: string, onAnswered: () => void): void {
    const { chats, turns, questions } = this.core
    const question = chats.add(chat, { role: 'user', content: text })
    const turn = turns.of(chat)
    if (!turn) {
      void turns.start(account, chat, { question }).finished.then(onAnswered)
      return
    }
    chat.unanswered.push(question.id)
    // Messengers have no options to choose from: whoever writes on has answered.
    if (turn.question?.deferrable) questions.resolve(turn.question.id, { deferred: true })
  }
}
