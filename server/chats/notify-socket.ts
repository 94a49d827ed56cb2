import type { WebSocket } from 'ws'
import { isRecord } from '@/foundation/values/json-values'
import type { Login } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import type { ChatNotice } from './store'

const REPLACED = 4000
const SIGNED_OUT = 4001

function readMessage(data: unknown): Record<string, unknown> {
  try {
    const message: unknown = JSON.parse(String(data))
    return isRecord(message) ? message : {}
  } catch {
    return {}
  }
}

/** Tells the account's devices at once when one of its chats changes: one socket for each device. */
export function registerNotifySocket({ sockets, accounts, chats }: ServerCore): void {
  const devices = new Map<string, { accountId: string; login: Login; socket: WebSocket }>()

  sockets.on('/chat-notify/v1', (socket, url) => {
    const send = (message: unknown) => socket.send(JSON.stringify(message))
    socket.on('message', (data) => {
      const { op, accessToken } = readMessage(data)
      if (op === 'ping') send({ type: 'pong' })
      if (op !== 'auth') return
      try {
        const { account, login } = accounts.authenticate(String(accessToken))
        const device = `${account.id}/${url.searchParams.get('device_id') ?? login.deviceId}`
        devices.get(device)?.socket.close(REPLACED, 'replaced')
        devices.set(device, { accountId: account.id, login, socket })
        socket.on('close', () => {
          if (devices.get(device)?.socket === socket) devices.delete(device)
        })
        send({ type: 'ready' })
      } catch {
        send({ type: 'error', code: 'AUTH_FAILED' })
        socket.close()
      }
    })
  })

  accounts.onDropped((dropped) => {
    for (const { login, socket } of devices.values()) {
      if (login === dropped) socket.close(SIGNED_OUT, 'signed out')
    }
  })

  chats.onNotice(({ chat, reason, preview }: ChatNotice) => {
    const message = JSON.stringify({
      type: 'session.updated',
      sessionId: chat.id,
      revision: chat.revision,
      reason,
      at: new Date().toISOString(),
      preview,
      lastReadOrdinal: chat.lastReadOrdinal,
    })
    for (const { accountId, socket } of devices.values()) {
      if (accountId === chat.accountId) socket.send(message)
    }
  })
}
