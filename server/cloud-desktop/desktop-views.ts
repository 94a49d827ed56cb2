/*
 * Keeps the open views and serves two kinds of socket for them: one sends pictures out, the other
 * takes input. Opening a view returns an address with its own key for each; a heartbeat renews the
 * view and replaces the input key. The HTTP methods and the socket handlers share one map of
 * views. Closing a view closes its sockets, and their close handlers then stop the timers and let
 * go of the screen.
 */
import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import type { WebSocket } from 'ws'
import { asPlainObject, parseJson } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import type { SocketRoutes } from '../core/socket-routes'
import { CANVAS } from './screen-drawing'
import type { SimulatedScreen } from './simulated-screen'

const HEARTBEAT_MS = 10_000
/** Pictures go out at most this often, */
const FRAME_MS = 50
/** and at least this often, or the phone takes the stream for broken. */
const LONGEST_REST_MS = 1000
/** A phone that reads slowly gets fewer pictures, not old ones. */
const MAX_WAITING_BYTES = 100_000

const INPUT_PATH = '/desktop/v1/input'
const PICTURES_PATH = '/desktop/v1/pictures'
/**
 * Close codes from 4000 to 4999 are left to applications, so the phone can tell these two apart
 * from ordinary closings.
 */
const KEY_TOO_OLD = 4401
const SCREEN_GONE = 4404

interface View {
  id: string
  accountId: string
  screen: SimulatedScreen
  /**
   * When the view was opened or last renewed; traffic on its sockets doesn't count.
   */
  seenAt: number
  /** The newest opens the input socket. */
  inputKey: string
  picturesKey: string
  sockets: Set<WebSocket>
}

/** Who looks at which screen. A view that nobody renews ends by itself. */
export class DesktopViews {
  private readonly views = new Map<string, View>()

  constructor(sockets: SocketRoutes) {
    sockets.on(PICTURES_PATH, (socket, url) => this.showPictures(socket, url))
    sockets.on(INPUT_PATH, (socket, url) => this.takeInput(socket, url))
  }

  get count(): number {
    return this.views.size
  }

  open(c: Context, accountId: string, screen: SimulatedScreen) {
    const view: View = {
      id: randomUUID(),
      accountId,
      screen,
      seenAt: Date.now(),
      inputKey: randomUUID(),
      picturesKey: randomUUID(),
      sockets: new Set(),
    }
    this.views.set(view.id, view)
    return {
      viewId: view.id,
      canvas: CANVAS,
      heartbeatMs: HEARTBEAT_MS,
      stream: { status: 'live' },
      input: { url: socketUrl(c, INPUT_PATH, view.id, view.inputKey) },
      media: {
        provider: 'pictures',
        url: socketUrl(c, PICTURES_PATH, view.id, view.picturesKey),
      },
    }
  }

  /**
   * Replaces the input key but leaves open input sockets alone, as the key is read only when a
   * socket connects. The pictures key stays, so the picture address from open remains good for the
   * whole life of the view.
   */
  renew(c: Context, accountId: string, viewId: string) {
    const view = this.find(accountId, viewId)
    view.seenAt = Date.now()
    view.inputKey = randomUUID()
    return {
      stream: { status: 'live' },
      input: { url: socketUrl(c, INPUT_PATH, view.id, view.inputKey) },
    }
  }

  close(accountId: string, viewId: string): void {
    const view = this.find(accountId, viewId)
    this.views.delete(viewId)
    for (const socket of view.sockets) socket.close()
  }

  endForgotten(): void {
    // Three heartbeats of 10 s make 30 s, so a single lost one doesn't end a view.
    const earliest = Date.now() - 3 * HEARTBEAT_MS
    for (const { id, accountId, seenAt } of this.views.values()) {
      if (seenAt < earliest) this.close(accountId, id)
    }
  }

  /**
   * A view of another account gives the same 404 as one that doesn't exist, so the answer doesn't
   * tell whether an id is in use.
   */
  private find(accountId: string, viewId: string): View {
    const view = this.views.get(viewId)
    if (view?.accountId === accountId) return view
    throw new ApiError(404, 'This view has ended')
  }

  /**
   * Puts the socket into the view's set, where close finds it, and takes it out again when it
   * closes. Undefined means that the socket has already been closed with SCREEN_GONE; otherwise
   * the caller still has to check the key.
   */
  private enter(socket: WebSocket, url: URL): View | undefined {
    const view = this.views.get(url.searchParams.get('view') ?? '')
    if (!view) {
      socket.close(SCREEN_GONE)
      return undefined
    }
    view.sockets.add(socket)
    socket.on('close', () => view.sockets.delete(socket))
    return view
  }

  private showPictures(socket: WebSocket, url: URL): void {
    const view = this.enter(socket, url)
    if (!view) return
    if (url.searchParams.get('key') !== view.picturesKey) {
      socket.close(KEY_TOO_OLD)
      return
    }
    const { screen } = view
    let seq = 0
    // True from the start, so that the first tick sends a picture without waiting for a change.
    let isNew = true
    let sentAt = 0
    const stop = screen.changes.add(() => {
      isNew = true
    })
    const timer = setInterval(() => {
      // Changes between two ticks merge into one picture, as the flag only says that something
      // changed. While too many bytes wait in the socket the flag stays set, so the state of that
      // later moment goes out once the phone has caught up.
      const isDue = isNew || Date.now() - sentAt > LONGEST_REST_MS
      if (!isDue || socket.bufferedAmount > MAX_WAITING_BYTES) return
      isNew = false
      sentAt = Date.now()
      seq += 1
      socket.send(JSON.stringify({ seq, at: Date.now(), svg: screen.draw() }))
    }, FRAME_MS)
    // Back as it came: the phone measures how long that takes.
    socket.on('message', (data) => socket.send(String(data)))
    socket.on('close', () => {
      clearInterval(timer)
      stop()
    })
  }

  private takeInput(socket: WebSocket, url: URL): void {
    const view = this.enter(socket, url)
    if (!view) return
    if (url.searchParams.get('key') !== view.inputKey) {
      socket.close(KEY_TOO_OLD, 'key too old')
      return
    }
    socket.on('message', (data) => {
      // JSON that isn't an object becomes {}, which has no type and so is refused like an unknown
      // input.
      const refusal = view.screen.input(asPlainObject(parseJson(String(data))) ?? {})
      if (refusal) {
        socket.send(JSON.stringify({ t: 'error', code: 'input_refused', message: refusal }))
      }
    })
    // A socket that is gone can't send the 'up' for what it held down, so the screen lets go of
    // everything and the orbel may go on.
    socket.on('close', () => view.screen.release())
  }
}

/** By the name under which the request came, which also leads through a proxy. */
function socketUrl(c: Context, path: string, view: string, key: string): string {
  // The path starts with a slash, so it replaces the path and query of the request; only scheme,
  // host and port are taken over.
  const url = new URL(`${path}?${new URLSearchParams({ view, key })}`, c.req.url)
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:'
  return url.href
}
