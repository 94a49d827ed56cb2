import { randomInt, randomUUID } from 'node:crypto'
import encodeQR from 'qr'
import { isTerminalWechatLoginStatus, type WechatLogin } from '@/api/connectors/im-connectors'
import { Listeners } from '@/foundation/state/listeners'
import { ApiError } from '../core/api-error'
import type { ChannelStore, Outlet } from './channels'

/** As long as a question about a sign-in is held when there is no news. */
const HOLD_MS = 25_000
const LIFETIME_MS = 5 * 60_000
const PAUSE_MS = 10 * 60_000

interface Attempt extends WechatLogin {
  orbelId: string
  /** What WeChat shows on the phone, to be typed in the app. */
  digits?: string
  /** The status that the app was last told. */
  told?: string
  readonly news: Listeners
}

/** Binds WeChat accounts to orbels, as if a person with a phone were there. */
export class WechatBinding {
  private readonly attempts = new Map<string, Attempt>()

  constructor(private readonly channels: ChannelStore) {}

  start({ orbel }: Outlet, scanUrl: string): WechatLogin {
    const attempt: Attempt = {
      id: randomUUID(),
      orbelId: orbel.id,
      status: 'wait',
      qrSvg: encodeQR(scanUrl, 'svg'),
      news: new Listeners(),
    }
    this.attempts.set(attempt.id, attempt)
    setTimeout(() => this.move(attempt, 'expired'), LIFETIME_MS).unref()
    return answerOf(attempt)
  }

  /** Answers when there is news, at the latest after a while. An end is told again: its answer may be lost. */
  async poll({ orbel }: Outlet, id: string): Promise<WechatLogin> {
    const attempt = this.find(orbel.id, id)
    if (attempt.told === attempt.status && !isOver(attempt)) await newsOf(attempt)
    return answerOf(attempt)
  }

  enterDigits(outlet: Outlet, id: string, digits: string): WechatLogin {
    const attempt = this.find(outlet.orbel.id, id)
    if (attempt.status !== 'need_verify') throw new ApiError(409, 'No digits are expected now')
    if (digits === attempt.digits) this.bind(outlet, attempt)
    else attempt.error = 'These are not the digits that WeChat shows.'
    return answerOf(attempt)
  }

  /** The newest attempt of an orbel that is still open. */
  openAttempt(orbelId: string): Attempt | undefined {
    return [...this.attempts.values()].findLast(
      (attempt) => attempt.orbelId === orbelId && !isOver(attempt),
    )
  }

  /** What the person with the phone does. */
  play(outlet: Outlet, act: string, text: string): void {
    const attempt = this.openAttempt(outlet.orbel.id)
    const { wechat } = outlet.channels
    if (attempt) {
      if (act === 'scan') this.move(attempt, 'scanned')
      else if (act === 'confirm') this.bind(outlet, attempt)
      else if (act === 'digits') {
        attempt.digits = String(randomInt(1000, 10_000))
        this.move(attempt, 'need_verify')
      } else if (act === 'refuse') {
        attempt.error = 'The sign-in was refused on the phone.'
        this.move(attempt, 'failed')
      } else if (act === 'expire') this.move(attempt, 'expired')
    }
    if (!wechat) return
    if (act === 'lapse') wechat.status = 'expired'
    if (act === 'pause') wechat.pausedUntil = new Date(Date.now() + PAUSE_MS).toISOString()
    if (act === 'write' && text) this.channels.hearOwner(outlet, 'wechat', text)
    outlet.save()
  }

  private bind(outlet: Outlet, attempt: Attempt): void {
    const { channels } = outlet
    channels.wechat = {
      botHint: 'orbel-bot',
      capabilities: { vault: 'off' },
      ...channels.wechat,
      status: 'active',
    }
    outlet.save()
    this.move(attempt, 'confirmed')
  }

  private move(attempt: Attempt, status: WechatLogin['status']): void {
    if (isOver(attempt)) return
    attempt.status = status
    attempt.news.notify()
  }

  private find(orbelId: string, id: string): Attempt {
    const attempt = this.attempts.get(id)
    if (attempt?.orbelId === orbelId) return attempt
    throw new ApiError(404, 'That QR code is no longer known', 'LOGIN_NOT_FOUND')
  }
}

function newsOf({ news }: Attempt): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer)
      stopListening()
      resolve()
    }
    const timer = setTimeout(end, HOLD_MS).unref()
    const stopListening = news.add(end)
  })
}

const isOver = ({ status }: Attempt) => isTerminalWechatLoginStatus(status)

function answerOf(attempt: Attempt): WechatLogin {
  attempt.told = attempt.status
  const { id, status, qrSvg, error } = attempt
  return { id, status, qrSvg, error }
}
