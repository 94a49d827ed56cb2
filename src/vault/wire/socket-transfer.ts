import type { CancelTimer } from '../clock'
import { SyncPayloadType } from './frame-codec'
import type { FileTransferOrder, TransferChannel, TransferSide } from './transfer-channel'
import { transferOverSocket } from './transfer-socket'

const WS_UPLOAD_CHUNK_BYTES = 512 * 1024
const WS_COMMIT_ACK_TIMEOUT_MS = 120_000
const MAX_BUFFERED_BYTES = 2 * 1024 * 1024
const BUFFER_WAIT_MS = 50

type Bytes = Uint8Array<ArrayBuffer>

/** Contents in encrypted frames, one socket for each file. */
export const socketChannel: TransferChannel = {
  dataProtocol: 'ws',
  upload: performWsUpload,
  download: performWsDownload,
}

function performWsUpload(side: TransferSide, order: FileTransferOrder): Promise<void> {
  let cancelAckTimer: CancelTimer | undefined
  const uploaded = transferOverSocket(side, order, {
    op: 'auth_put',
    failureReason: 'Upload Error',
    async onAccepted(socket, finish, onProgress) {
      const send = async (type: SyncPayloadType, bytes: Bytes) => {
        await sendFrame(side, socket, type, bytes)
        onProgress()
      }
      await side.vaultFS.forEachChunk(
        order.filePath,
        (chunk) => send(SyncPayloadType.ProxyUploadChunk, chunk),
        WS_UPLOAD_CHUNK_BYTES,
      )
      await send(SyncPayloadType.ProxyUploadCommit, new Uint8Array())
      onProgress(2 * WS_COMMIT_ACK_TIMEOUT_MS)
      // Whether the content has arrived shows when it is committed.
      cancelAckTimer = side.host.schedule(() => {
        const { path, versionId } = order
        console.warn('[sync] upload commit ack timeout', { path, versionId })
        socket.close(1000, 'Upload Complete')
        finish()
      }, WS_COMMIT_ACK_TIMEOUT_MS)
    },
  })
  return uploaded.finally(() => cancelAckTimer?.())
}

async function sendFrame(
  { connection, host }: TransferSide,
  socket: WebSocket,
  type: SyncPayloadType,
  bytes: Bytes,
): Promise<void> {
  const frame = await connection.codec.pack(bytes, type)
  const isOpen = () => socket.readyState === socket.OPEN
  while (isOpen() && socket.bufferedAmount > MAX_BUFFERED_BYTES) {
    await new Promise<void>((resolve) => host.schedule(resolve, BUFFER_WAIT_MS))
  }
  if (!isOpen()) throw new Error('WebSocket error')
  socket.send(frame)
}

async function performWsDownload(side: TransferSide, order: FileTransferOrder): Promise<void> {
  const { vaultFS, connection, signal } = side
  // An empty file comes without any frame.
  await vaultFS.writeFile(order.filePath, new Uint8Array())
  let written = Promise.resolve()
  const append = async (frame: Bytes) => {
    const { payloadType, payload } = await connection.codec.unpack(frame)
    signal.throwIfAborted()
    if (payloadType !== SyncPayloadType.ProxyDownloadChunk) return
    await vaultFS.appendFile(order.filePath, payload)
  }
  await transferOverSocket(side, order, {
    op: 'auth_get',
    failureReason: 'Download Error',
    onFrame(frame) {
      written = written.then(() => append(frame))
      return written
    },
  })
  await written
}
