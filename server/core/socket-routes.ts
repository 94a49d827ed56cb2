import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { isForeignPage } from './access/foreign-pages'

const MAX_FRAME_BYTES = 64 * 1024 * 1024

type SocketHandler = (socket: WebSocket, url: URL, request: IncomingMessage) => void

/** Web sockets on the port of the pages, told apart by their path. */
export class SocketRoutes {
  private readonly handlers = new Map<string, SocketHandler>()
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES })

  constructor(
    /** The page reloader of the development mode answers its own sockets. */
    private readonly options = { hasPageReloader: false },
  ) {}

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
    const { headers } = request
    const isReloader = headers['sec-websocket-protocol']?.startsWith('vite-')
    if (isReloader && this.options.hasPageReloader) return
    // Whoever asks may be gone before the answer.
    stream.on('error', () => stream.destroy())
    // Of the address "//" a host would be expected to follow.
    const url = new URL(`http://localhost/${request.url?.replace(/^\/+/, '')}`)
    const handler = this.handlers.get(url.pathname)
    const isForeign = isForeignPage(headers.origin, headers.host ?? '')
    if (!handler || isForeign) {
      const status = isForeign ? '403 Forbidden' : '404 Not Found'
      stream.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
      return
    }
    this.server.handleUpgrade(request, stream, head, (socket) => {
      socket.on('error', () => socket.terminate())
      handler(socket, url, request)
    })
  }
}
