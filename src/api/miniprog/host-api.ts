import { asPlainObject, asText, parseJson } from '@/foundation/values/json-values'
import { toBase64 } from '@/platform/files/base64'
import { phoneHttp } from '@/platform/host'
import {
  type CloudAuth,
  cloudAuthHeaders,
  headerIn,
  type PlainHeaders,
} from '../http/client-headers'
import {
  type AuthFailure,
  extractAuthFailure,
  isSuccessStatus,
  NOT_JSON_ERROR,
} from '../http/http-result'
import { requestNatively } from '../http/native-http'
import { joinServerUrl } from '../http/server-url'
import { pickLocalFile } from './pick-local-file'
import {
  invalidArgument,
  isAllowedMiniprogPath,
  MINIPROG_API_BASE,
  MINIPROG_NOT_SIGNED_IN,
  type MiniprogHostFailure,
  type MiniprogHostResponse,
  type MiniprogImportOptions,
  miniprogImportQuery,
  miniprogNetworkFailure,
} from './requests'

const MINIPROG_HOST_METHODS = ['GET', 'POST', 'PUT', 'DELETE']
const DEEPEST_ZOOM = 24

export interface MiniprogRequest {
  method: string
  path: string
  body?: unknown
}

export type MiniprogImportResult = { app: unknown } | { cancelled: true }

/** The only way from the app to the mini-program service. */
export class MiniprogHostApi {
  /** Kept until an import succeeds: a second try does not ask for the file again. */
  private lastImport: Uint8Array | null = null

  constructor(
    private readonly getAuth: () => CloudAuth | null,
    private readonly onAuthFailure: (failure: AuthFailure) => void,
  ) {}

  async request({ method, path, body }: MiniprogRequest): Promise<MiniprogHostResponse> {
    const verb = method.toUpperCase()
    if (!MINIPROG_HOST_METHODS.includes(verb) || !isAllowedMiniprogPath(path)) {
      return invalidArgument('Unsupported mini program request.')
    }
    const answer = await this.exchange(verb, path, verb === 'GET' ? undefined : body)
    return answer.ok ? readAnswer(answer.data) : answer
  }

  /** A piece of the map as a data URL. */
  async mapTile(z: number, x: number, y: number): Promise<MiniprogHostResponse<string>> {
    const isWithin = (value: number, limit: number) =>
      Number.isInteger(value) && value >= 0 && value < limit
    if (!isWithin(z, DEEPEST_ZOOM + 1) || !isWithin(x, 2 ** z) || !isWithin(y, 2 ** z)) {
      return invalidArgument('Invalid tile coordinates.')
    }
    const answer = await this.exchange('GET', `/api/client/map/tiles/${z}/${x}/${y}`)
    if (!answer.ok) return answer
    const { mediaType, body } = answer.data
    const type = mediaType || 'image/png'
    if (type.startsWith('image/') && body instanceof Uint8Array && body.length) {
      return { ok: true, data: `data:${type};base64,${toBase64(body)}` }
    }
    return { ok: false, status: 502, code: 'MAP_TILE_FAILED', error: 'Not an image.' }
  }

  /** Lets the user pick a package file and installs what is in it. */
  async importPackage(
    options: MiniprogImportOptions,
  ): Promise<MiniprogHostResponse<MiniprogImportResult>> {
    if (!this.getAuth()) return MINIPROG_NOT_SIGNED_IN
    try {
      if (!options.retry || !this.lastImport) {
        // If the chosen file can't be read, a second try must not send the one before.
        this.lastImport = null
        const file = await pickLocalFile()
        if (!file) return { ok: true, data: { cancelled: true } }
        this.lastImport = new Uint8Array(await file.arrayBuffer())
      }
    } catch (error) {
      return miniprogNetworkFailure(error)
    }
    const path = `${MINIPROG_API_BASE}/import${miniprogImportQuery(options)}`
    const sent = await this.exchange('POST', path, this.lastImport)
    const answer = sent.ok ? readAnswer(sent.data) : sent
    if (!answer.ok) return answer
    this.lastImport = null
    return { ok: true, data: { app: asPlainObject(answer.data)?.app } }
  }

  /** Where the web dashboard shows the chat of a task. */
  taskChatUrl(sessionId: string): string {
    const auth = this.getAuth()
    if (!auth) throw new Error('Not signed in')
    if (!/^[\w-]{1,80}$/.test(sessionId)) throw new Error('Invalid session id.')
    return joinServerUrl(auth.webUrl, `/dashboard?session=${sessionId}`)
  }

  private async exchange(
    method: string,
    path: string,
    body?: unknown,
  ): Promise<MiniprogHostResponse<MiniprogAnswer>> {
    const auth = this.getAuth()
    if (!auth) return MINIPROG_NOT_SIGNED_IN
    const type = body instanceof Uint8Array ? 'application/octet-stream' : 'application/json'
    const headers = cloudAuthHeaders(auth, body === undefined ? {} : { 'Content-Type': type })
    try {
      const answer = await sendToMiniprogService(
        method,
        joinServerUrl(auth.webUrl, path),
        headers,
        body,
      )
      return isSuccessStatus(answer.status) ? { ok: true, data: answer } : this.failure(answer)
    } catch (error) {
      return miniprogNetworkFailure(error)
    }
  }

  private failure(answer: MiniprogAnswer): MiniprogHostFailure {
    const { status } = answer
    const body = asPlainObject(readJson(answer))
    const authFailure = status === 401 || status === 403 ? extractAuthFailure(body) : null
    if (authFailure) this.onAuthFailure(authFailure)
    return {
      ok: false,
      status,
      error: asText(body?.error) || `HTTP ${status}`,
      code: asText(body?.code),
      detail: asPlainObject(body?.detail),
    }
  }
}

/** The sign-in page of a strange network is no answer: it would stand as an empty list. */
function readAnswer(answer: MiniprogAnswer): MiniprogHostResponse {
  const { body } = answer
  if (body === null || body === '' || (body instanceof Uint8Array && body.length === 0)) {
    return { ok: true, data: {} }
  }
  const data = readJson(answer)
  const isJson = typeof data === 'object' && data !== null
  return isJson ? { ok: true, data } : miniprogNetworkFailure(NOT_JSON_ERROR)
}

function readJson({ body }: MiniprogAnswer): unknown {
  return body instanceof Uint8Array ? parseJson(new TextDecoder().decode(body)) : body
}

interface MiniprogAnswer {
  status: number
  /** Without parameters such as the character set. */
  mediaType: string
  /** Bytes, but the value itself where a phone has read the server's JSON already. */
  body: unknown
}

/** Sends bytes as they are and anything else as JSON. */
async function sendToMiniprogService(
  method: string,
  url: string,
  headers: PlainHeaders,
  content?: unknown,
): Promise<MiniprogAnswer> {
  const http = phoneHttp()
  if (!http) {
    const sent = content instanceof Uint8Array ? new Uint8Array(content) : JSON.stringify(content)
    const response = await fetch(url, { method, headers, cache: 'no-store', body: sent })
    const mediaType = mediaTypeOf(response.headers.get('Content-Type'))
    return {
      status: response.status,
      mediaType,
      body: new Uint8Array(await response.arrayBuffer()),
    }
  }
  const request = { method, url, headers, body: content, responseType: 'arraybuffer' } as const
  const answer = await requestNatively(http, request)
  const mediaType = mediaTypeOf(headerIn(answer.headers, 'Content-Type'))
  return { status: answer.status, mediaType, body: answer.data }
}

const mediaTypeOf = (contentType: string | null) => contentType?.split(';')[0]?.trim() ?? ''
