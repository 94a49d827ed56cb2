import { asText } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { Computers } from './computers'
import type { Relay } from './relay'

/** Tests act here as the person at the computer itself, and as a bad line. */
export function registerDesk({ signedIn }: ServerCore, computers: Computers, relay: Relay): void {
  signedIn.post('/api/faults/computer', async (c) => {
    const { account } = c.var
    const body = await readBody(c)
    const host = computers
      .of(account)
      .find(({ record }) => record.deviceId === (asText(body.deviceId) ?? 'studio'))
    if (!host) throw new ApiError(404, 'There is no such computer')
    switch (body.do) {
      case 'write':
        host.writeAtDesk(host.session(body.sessionId), requiredText(body, 'text'))
        break
      case 'rename':
        host.changed(
          Object.assign(host.session(body.sessionId), { title: requiredText(body, 'text') }),
        )
        break
      case 'delete':
        host.deleteSession(host.session(body.sessionId))
        break
      case 'file':
        host.writeFile(
          host.session(body.sessionId),
          requiredText(body, 'path'),
          requiredText(body, 'text'),
          'utf8',
        )
        break
      case 'busy':
        host.turns.occupy(Number(body.ms))
        break
      case 'offline':
        host.goOffline()
        break
      case 'online':
        host.setOnline(true)
        break
      case 'password':
        host.record.hasPassword = true
        computers.setPassword(host, requiredText(body, 'text'))
        relay.unbind(account, host)
        break
      case 'cut':
        relay.cut(account.id)
        break
      case 'delay':
        relay.delays.push({ type: requiredText(body, 'type'), delayMs: Number(body.delayMs) })
        break
      case 'read':
        return c.json(host.session(body.sessionId))
      default:
        throw new ApiError(400, 'Nobody can do that')
    }
    return c.json({})
  })
}
