import { vi } from 'vitest'
import { currentDeviceId } from '@/api/account/device-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import type { MobileClient } from '@/client/mobile-client'
import type { HarnessImageRef } from '@/computer/link/harness-records'
import { type ComputerChat, createComputerChat } from '@/computer/screen/computer-chat'
import type { ComputerState } from '@/computer/screen/computer-core'
import { isRunning } from '@/computer/session/reply-state'
import { type Translate, translate } from '@/foundation/i18n/translate'
import type { HostSession } from '../computer/host/host-record'

const t: Translate = (key, variables) => translate('en', key, variables)

/** The chats with a computer on a signed-in phone, without their screen. */
export class ComputerPhone {
  readonly chat: ComputerChat
  private readonly auth: CloudAuth
  private readonly unfollow: () => void
  private disconnect: () => void

  constructor(client: MobileClient, deviceId = currentDeviceId()) {
    const { accessToken } = client.getAuthStateSync()
    if (!accessToken) throw new Error('Sign in first')
    this.auth = { webUrl: client.getServerUrl(), accessToken, deviceId }
    const surroundings = { auth: this.auth, t, onAbandoned: () => {} }
    this.chat = createComputerChat(client, () => surroundings)
    this.unfollow = this.chat.follow()
    this.disconnect = this.chat.connect(this.auth)
  }

  get state(): ComputerState {
    return this.chat.core.store.get()
  }

  get lastReply() {
    return this.state.view?.messages.findLast(({ role }) => role === 'assistant')
  }

  /** Waits until it holds. */
  async until(check: (state: ComputerState) => unknown): Promise<void> {
    await vi.waitFor(() => {
      if (!check(this.state)) throw new Error(`Not yet: ${check}`)
    }, 15_000)
  }

  /** The computer lists a task as idle a moment before it tells how the reply has ended. */
  readonly untilIdle = () =>
    this.until(
      ({ view, outbox }) =>
        view && !isRunning(view) && outbox.length === 0 && this.lastReply?.turnOutcome,
    )

  async openTask(sessionId: string, computerId = 'studio'): Promise<void> {
    await this.until(({ hosts }) => hosts.length > 0)
    await this.chat.bindHost(computerId)
    await this.chat.open(sessionId, '')
  }

  send(content: string): Promise<void> {
    return this.chat.sending.submitComputerTurn({ content })
  }

  /** Hands a photo to the server, as the composer does with one that was picked. */
  async upload(): Promise<HarnessImageRef> {
    const { webUrl, accessToken } = this.auth
    const body = new FormData()
    body.append('file', new Blob(['a cat'], { type: 'image/png' }), 'cat.png')
    const headers = { authorization: `Bearer ${accessToken}` }
    const response = await fetch(`${webUrl}/api/harness/v1/images`, {
      method: 'POST',
      headers,
      body,
    })
    return response.json()
  }

  /** The user looks at something else. */
  putAway(): void {
    this.disconnect()
  }

  takeUp(): void {
    this.disconnect = this.chat.connect(this.auth)
  }

  end(): void {
    this.disconnect()
    this.unfollow()
  }

  /** The line breaks. The phone has noticed then, and may have a new one already. */
  async cutLine(): Promise<void> {
    const noticed = new Promise<void>((resolve) => {
      const stop = this.chat.core.store.subscribe(() => {
        if (!this.state.isLinkLost) return
        stop()
        resolve()
      })
    })
    await this.atDesk({ do: 'cut' })
    await noticed
  }

  /** Something happens at the computer itself, or to the line. */
  async atDesk(act: Record<string, unknown>): Promise<unknown> {
    const { webUrl, accessToken } = this.auth
    const response = await fetch(`${webUrl}/api/faults/computer`, {
      method: 'POST',
      headers: { authorization: `Bearer ${accessToken}`, 'content-type': 'application/json' },
      body: JSON.stringify(act),
    })
    if (!response.ok) throw new Error(`${act.do}: ${response.status}`)
    return response.json()
  }

  /** The task as the computer has it. */
  async record(sessionId: string): Promise<HostSession> {
    return (await this.atDesk({ do: 'read', sessionId })) as HostSession
  }
}
