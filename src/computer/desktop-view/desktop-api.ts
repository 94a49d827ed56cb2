import { type CloudAuth, cloudAuthHeaders } from '@/api/http/client-headers'
import type { HttpResult } from '@/api/http/http-result'
import { request } from '@/api/http/request'
import { asList, isRecord } from '@/foundation/values/json-values'

/** The calls for the screens of the cloud computer that the orbels use. */

export interface DesktopScreen {
  screenId: string
  /** The orbel that uses it. */
  holder?: { orbelId: string; name: string }
}

export interface DesktopScreensOverview {
  /** The server can stream screens. */
  liveViewConfigured: boolean
  running: boolean
  /** The user has such a computer. */
  runtimeAvailable: boolean
  screens: DesktopScreen[]
}

export type LiveViewMedia =
  | {
      provider: 'agora'
      appId: string
      channel: string
      token: string
      uid: number | string
      publisherUid: number | string
    }
  | {
      provider: 'trtc'
      sdkAppId: number
      userId: string
      userSig: string
      roomId: string
      publisherUserId: string
    }
  | { provider: 'pictures'; url: string }

export interface DesktopStream {
  status: string
  lastError?: string
}

interface DesktopHeartbeat {
  /** Absent while the view is for watching only. */
  input?: { url: string } | null
  stream?: DesktopStream
}

export interface DesktopViewSession extends DesktopHeartbeat {
  viewId: string
  canvas?: { width: number; height: number } | null
  heartbeatMs?: number | null
  /** Without it there is no picture. */
  media?: LiveViewMedia | null
}

export class DesktopLiveViewError extends Error {
  override readonly name = 'DesktopLiveViewError'

  constructor(
    message: string,
    /** 0 when no answer came. */
    readonly status: number,
  ) {
    super(message)
  }
}

const desktopApiBase = ({ webUrl }: CloudAuth) => `${webUrl.replace(/\/$/, '')}/api/client/desktop`

function unwrapDesktopResult<Answer>(result: HttpResult, failureText: string): Answer {
  if (result.ok) return result.data as Answer
  const { error, status } = result
  throw new DesktopLiveViewError(error || `${failureText} (${status})`, status)
}

export async function loadDesktopScreens(auth: CloudAuth): Promise<DesktopScreensOverview> {
  const result = await request({
    url: `${desktopApiBase(auth)}/screens`,
    headers: cloudAuthHeaders(auth),
  })
  const answer = unwrapDesktopResult(result, 'Failed to load desktop screens')
  const told = isRecord(answer) ? answer : {}
  return {
    ...(told as unknown as DesktopScreensOverview),
    screens: asList(told.screens) as DesktopScreen[],
  }
}

/** The calls for one screen. Its id may come from an agent, and must not lead to another address. */
export function createDesktopViewApi(auth: CloudAuth, screenId: string) {
  const base = desktopApiBase(auth)
  const headers = cloudAuthHeaders(auth)
  const viewUrl = (viewId: string) => `${base}/views/${encodeURIComponent(viewId)}`
  return {
    async open(): Promise<DesktopViewSession> {
      const url = `${base}/screens/${encodeURIComponent(screenId)}/view`
      return unwrapDesktopResult(
        await request({ method: 'POST', url, headers, body: {} }),
        'Failed to open desktop view',
      )
    },
    async heartbeat(viewId: string): Promise<DesktopHeartbeat> {
      const url = `${viewUrl(viewId)}/heartbeat`
      const result = await request({ method: 'POST', url, headers, body: {} })
      return unwrapDesktopResult(result, 'Desktop view heartbeat failed')
    },
    async close(viewId: string): Promise<void> {
      // Also goes out while the page closes.
      const ending = { method: 'DELETE', headers, cache: 'no-store', keepalive: true } as const
      const { ok, status } = await fetch(viewUrl(viewId), ending)
      if (!ok) throw new Error(`Failed to close desktop view (${status})`)
    },
  }
}

export type DesktopViewApi = ReturnType<typeof createDesktopViewApi>
