import { isRecord, parseJson } from '@/foundation/values/json-values'
import { SyncProblemError } from './errors'
import { type Watch, whileHeardOf } from './heard-of'
import type { FileTransferOrder, TransferSide } from './transfer-channel'

const NORMAL_CLOSURE = 1000
/** Web pages may not close with the codes below 3000, the good one excepted. */
const FAILED_CLOSURE = 4011

type Bytes = Uint8Array<ArrayBuffer>

interface SocketWork {
  op: 'auth_put' | 'auth_get'
  /** What the server hears when something goes wrong here. */
  failureReason: string
  /** The server has let us in. `finish` ends the transfer as done. */
  onAccepted?(socket: WebSocket, finish: () => void, onProgress: Watch['onProgress']): Promise<void>
  onFrame?(frame: Bytes): Promise<void>
}

/**
 * Opens a socket for the content of one file and says who asks for it. Resolves when the server
 * closes the socket in good order, which is how it says that all is done.
 */
export function transferOverSocket(
  side: TransferSide,
  order: FileTransferOrder,
  work: SocketWork,
): Promise<void> {
  return whileHeardOf(side, (watch) => runSocket(side, order, work, watch))
}

function runSocket(
  side: TransferSide,
  order: FileTransferOrder,
  { op, failureReason, onAccepted, onFrame }: SocketWork,
  { signal, onProgress }: Watch,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const socket = side.host.openSocket(order.url)
    socket.binaryType = 'arraybuffer'
    let isAccepted = false

    const release = () => signal.removeEventListener('abort', abort)
    const finish = () => {
      release()
      resolve()
    }
    const fail = (error: unknown) => {
      release()
      reject(error)
      socket.close(FAILED_CLOSURE, failureReason)
    }
    const abort = () => fail(signal.reason)
    signal.addEventListener('abort', abort)

    socket.onopen = () => socket.send(JSON.stringify(buildWsAuthBootstrap(side, order, op)))
    socket.onerror = () => fail(new Error('WebSocket error'))
    socket.onclose = ({ code, reason }) => {
      if (code === NORMAL_CLOSURE) finish()
      else fail(closeError(`WS close ${code} - ${reason}`))
    }
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
      onProgress()
      if (isAccepted) {
        if (typeof data !== 'string') onFrame?.(new Uint8Array(data)).catch(fail)
        return
      }
      const text = readControlText(data)
      if (text === undefined) return
      try {
        handleWsControlMessage(side, text)
        isAccepted = true
        onAccepted?.(socket, finish, onProgress).catch(fail)
      } catch (error) {
        fail(error)
      }
    }
  })
}

const closeError = (text: string) =>
  /\bENOSPC\b/.test(text) ? new SyncProblemError(text, 'server_full') : new Error(text)

function buildWsAuthBootstrap(
  { connection }: TransferSide,
  { path, versionId, ticket }: FileTransferOrder,
  op: SocketWork['op'],
) {
  const { tokenPayload } = ticket
  const vaultDbId =
    ticket.vaultDbId ?? (isRecord(tokenPayload) ? tokenPayload.vaultDbId : undefined)
  return { path, versionId, vaultDbId, tokenPayload, op, userToken: connection.accessToken }
}

/** Some servers send their first answers as bytes. */
function readControlText(data: string | ArrayBuffer): string | undefined {
  if (typeof data === 'string') return data
  const text = new TextDecoder().decode(data)
  return text.trimStart().startsWith('{') ? text : undefined
}

/** Throws unless the server accepts us. */
function handleWsControlMessage({ connection }: TransferSide, text: string): void {
  const message = parseJson(text)
  if (!isRecord(message)) throw new Error(`Invalid WS control message: ${text}`)
  if (message.op === 'auth_ok') return
  if (message.op !== 'error') {
    throw new Error(`Unexpected WS control op: ${message.op || 'unknown'}`)
  }
  connection.maybeNotifyAuthFailure(message)
  const reason = message.msg || message.error || message.code
  throw new Error(reason ? String(reason) : 'Private sync auth failed')
}
