import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'

const MAX_FRAME_BYTES = 64 * 1024 * 1024

type SocketHandler = (socket: WebSocket, url: URL, request: IncomingMessage) => void

/** Web sockets on the port of the pages, told apart by their path. */
export class SocketRoutes {
  private readonly handlers = new Map<string, SocketHandler>()
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES })

  on(path: string, handler: SocketHandler): void {
    this.handlers.set(path, handler)
  }

  attach(server: Server): void {
    server.on('upgrade', (request, stream, head) => this.upgrade(request, stream, head))
  }

  close(): void {
    for (const socket of this.server.clients) socket.terminate()
    this.server.close()
  }

  private upgrade(request: IncomingMessage, stream: Duplex, head: Buffer): void {
    // The page reloader of the development mode answers its own sockets.
    if (request.headers['sec-websocket-protocol']?.startsWith('vite-')) return
    // Of the address "//" a host would be expected to follow.
    const url = new URL(`http://localhost/${request.url?.replace(/^\/+/, '')}`)
    const handler = this.handlers.get(url.pathname)
    if (!handler) {
      stream.end('HTTP/1.1 404 Not Found\r\nConnection: close\r\n\r\n')
      return
    }
    this.server.handleUpgrade(request, stream, head, (socket) => {
      socket.on('error', () => socket.terminate())
      handler(socket, url, request)
    })
  }
}
