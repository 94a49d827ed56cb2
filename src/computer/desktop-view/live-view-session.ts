import { errorText } from '@/foundation/async/error-text'
import { createStore } from '@/foundation/state/store'
import {
  DesktopLiveViewError,
  type DesktopStream,
  type DesktopViewApi,
  type DesktopViewSession,
} from './desktop-api'
import {
  type DesktopInputMessage,
  DesktopInputSocket,
  type InputState,
} from './desktop-input-socket'
import type { LiveViewPlayer, LiveViewStats, PlayerPhase } from './players/live-view-player'
import { startLiveViewPlayer } from './players/start-player'

/** Video services try for ever where there is no way to them. */
const JOIN_LIMIT_MS = 30_000
const SHORTEST_HEARTBEAT_MS = 1000
const USUAL_HEARTBEAT_MS = 10_000

export interface LiveViewState {
  phase: 'opening' | PlayerPhase
  detail?: string
  stream?: DesktopStream
  stats: LiveViewStats
  /** The user may take control. */
  hasInput: boolean
  /** The user has taken it, and keeps it when the line is lost for a while. */
  hasControl: boolean
  inputState: InputState | null
  inputError?: string
  canvas: { width: number; height: number }
}

const OPENING = {
  phase: 'opening',
  detail: undefined,
  stats: {},
  hasInput: false,
  inputState: null,
  inputError: undefined,
} as const satisfies Partial<LiveViewState>

interface SessionOptions {
  api: DesktopViewApi
  /** Only watches. */
  isCompact: boolean
  startsInControl: boolean
  /** In which the picture appears. */
  getElement: () => HTMLElement | null
}

export type LiveViewSession = ReturnType<typeof createLiveViewSession>

/** One look at a screen of the cloud computer, from the opening to the last heartbeat. */
export function createLiveViewSession({
  api,
  isCompact,
  startsInControl,
  getElement,
}: SessionOptions) {
  const store = createStore<LiveViewState>({
    ...OPENING,
    hasControl: startsInControl && !isCompact,
    canvas: { width: 1280, height: 800 },
  })
  let input: DesktopInputSocket | null = null
  let inputUrl: string | undefined
  /** Ends the present view. */
  let leave: (isClosed?: boolean) => void = () => {}

  function open(): void {
    const owner = new AbortController()
    const { signal } = owner
    let viewId: string | undefined
    let player: LiveViewPlayer | undefined
    let heartbeat: ReturnType<typeof setInterval> | undefined
    let limit: ReturnType<typeof setTimeout> | undefined
    const close = () => {
      if (viewId) api.close(viewId).catch(() => undefined)
    }
    leave = (isClosed = false) => {
      if (signal.aborted) return
      owner.abort()
      clearInterval(heartbeat)
      clearTimeout(limit)
      input?.dispose()
      input = null
      void player?.stop()
      if (!isClosed) close()
    }
    const fail = (error: unknown) => {
      clearTimeout(limit)
      if (!signal.aborted) store.set({ phase: 'error', detail: errorText(error) })
    }

    async function beat(): Promise<void> {
      if (!viewId) return
      try {
        const told = await api.heartbeat(viewId)
        if (signal.aborted) return
        inputUrl = told.input?.url
        store.set({ stream: told.stream })
        input?.connect()
      } catch (error) {
        if (signal.aborted) return
        const status = error instanceof DesktopLiveViewError ? error.status : 0
        if (status === 404) reopen()
        else if (status === 410) {
          leave(true)
          store.set({ phase: 'error', detail: errorText(error) })
        } else {
          const lastError = errorText(error) || 'heartbeat failed'
          store.set(({ stream }) => ({
            stream: { status: stream?.status ?? 'unknown', lastError },
          }))
        }
      }
    }

    async function play({ media }: DesktopViewSession): Promise<void> {
      const element = getElement()
      if (!element) return
      if (!media) {
        fail('')
        return
      }
      limit = setTimeout(() => {
        void player?.stop()
        fail('')
      }, JOIN_LIMIT_MS)
      const started = await startLiveViewPlayer(media, element, {
        onState(phase, detail) {
          if (phase !== 'joining') clearTimeout(limit)
          if (!signal.aborted) store.set({ phase, detail })
        },
        onStats: (stats) => signal.aborted || store.set({ stats }),
      })
      if (signal.aborted) void started.stop()
      else player = started
    }

    store.set(OPENING)
    api.open().then((view) => {
      viewId = view.viewId
      if (signal.aborted) {
        close()
        return
      }
      inputUrl = view.input?.url
      const { canvas, stream, heartbeatMs } = view
      store.set({
        ...(canvas && { canvas }),
        stream,
        hasInput: Boolean(view.input),
      })
      heartbeat = setInterval(
        beat,
        Math.max(SHORTEST_HEARTBEAT_MS, heartbeatMs ?? USUAL_HEARTBEAT_MS),
      )
      if (view.input && !isCompact) {
        input = new DesktopInputSocket({
          getUrl: () => inputUrl,
          onState: (inputState) =>
            store.set({ inputState, ...(inputState === 'gone' && { hasControl: false }) }),
          onError: (inputError) => store.set({ inputError }),
        })
        input.connect()
      }
      play(view).catch(fail)
    }, fail)
    // The page may close without another word.
    window.addEventListener('pagehide', close, { signal })
  }

  function reopen(): void {
    leave()
    open()
  }

  return {
    store,
    reopen,
    /** Says nothing while the user only watches. */
    send(message: DesktopInputMessage): void {
      if (store.get().hasControl) input?.send(message)
    },
    /** Returns how to end it. */
    start() {
      open()
      return () => leave()
    },
  }
}
