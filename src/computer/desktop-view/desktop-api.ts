import { type CloudAuth, cloudAuthHeaders } from '@/api/http/client-headers'
import type { HttpResult } from '@/api/http/http-result'
import { request } from '@/api/http/request'
import {
  asBoolean,
  asText,
  finiteNumber,
  isRecord,
  positiveNumber,
} from '@/foundation/values/json-values'
import {
  idText,
  listOf,
  nonEmptyText,
  orElse,
  type Read,
  recordReader,
} from '@/foundation/values/record-reader'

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

const isSure = orElse(asBoolean, false)
const text = orElse(asText, '')

const readOverview = recordReader<DesktopScreensOverview>(
  {
    liveViewConfigured: isSure,
    running: isSure,
    runtimeAvailable: isSure,
    screens: orElse(
      listOf(
        recordReader<DesktopScreen>(
          { screenId: idText },
          { holder: recordReader({ orbelId: text, name: text }, {}) },
        ),
      ),
      [],
    ),
  },
  {},
)

const HEARTBEAT_FIELDS = {
  input: recordReader<{ url: string }>({ url: nonEmptyText }, {}),
  stream: recordReader<DesktopStream>({ status: text }, { lastError: asText }),
}

const readHeartbeat = recordReader<DesktopHeartbeat>({}, HEARTBEAT_FIELDS)

const readView = recordReader<DesktopViewSession>(
  { viewId: idText },
  {
    ...HEARTBEAT_FIELDS,
    canvas: recordReader({ width: positiveNumber, height: positiveNumber }, {}),
    heartbeatMs: finiteNumber,
    // The video service knows what it needs.
    media: (media) => (isRecord(media) ? (media as LiveViewMedia) : undefined),
  },
)

const desktopApiBase = ({ webUrl }: CloudAuth) => `${webUrl.replace(/\/$/, '')}/api/client/desktop`

/** What was answered, as far as it can be read. */
function unwrapDesktopResult<Answer>(
  { ok, data, error, status }: HttpResult,
  read: Read<Answer>,
  failureText: string,
): Answer {
  const answer = ok ? read(data) : undefined
  if (answer !== undefined) return answer
  throw new DesktopLiveViewError(error || `${failureText} (${status})`, status)
}

export async function loadDesktopScreens(auth: CloudAuth): Promise<DesktopScreensOverview> {
  const result = await request({
    url: `${desktopApiBase(auth)}/screens`,
    headers: cloudAuthHeaders(auth),
  })
  return unwrapDesktopResult(result, readOverview, 'Failed to load desktop screens')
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
        readView,
        'Failed to open desktop view',
      )
    },
    async heartbeat(viewId: string): Promise<DesktopHeartbeat> {
      const url = `${viewUrl(viewId)}/heartbeat`
      const result = await request({ method: 'POST', url, headers, body: {} })
      return unwrapDesktopResult(result, readHeartbeat, 'Desktop view heartbeat failed')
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
