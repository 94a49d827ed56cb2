import { withClientHeaders } from '@/api/http/client-headers'
import { type AuthFailure, extractAuthFailure } from '@/api/http/http-result'
import type { NativeFetchOptions, NativeFetchResponse } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import { isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'
import { readMcpReply } from './mcp-replies'

const PROTOCOL_VERSION = '2024-11-05'
const CLIENT_INFO = { name: 'orbel', version: '0.18.3' }
const MAX_RECONNECTS = 11
const FIRST_RECONNECT_MS = 1000
const LONGEST_RECONNECT_MS = 30_000

export interface McpTool {
  name: string
  description?: string
  inputSchema?: {
    properties?: Record<string, { type?: string; description?: string }>
    required?: string[]
  }
}

export interface McpToolResult {
  content?: { type: string; text?: string }[]
  isError?: boolean
}

type McpFetch = (
  url: string,
  options: NativeFetchOptions & { signal?: AbortSignal },
) => Promise<NativeFetchResponse>

/** One connection. Once it is given up, whatever still answers on it is ignored. */
interface McpSession {
  state: 'connecting' | 'connected'
  /** Null when the server keeps no session. */
  id: string | null
  /** The one in its place, after the server had forgotten it. */
  heir?: Promise<McpSession>
}

const newSession = (): McpSession => ({ state: 'connecting', id: null })

/** Servers may forget a session, as when they are started anew; the request has done nothing. */
class ForgottenSessionError extends Error {}

/** The tools that the server offers to local chats, over the Model Context Protocol. */
export class McpClient {
  private serverUrl: string
  private accessToken: string
  private readonly fetch: McpFetch
  private deviceId = ''
  private features = ''
  private onAuthFailure: (failure: AuthFailure) => void = () => undefined

  private session: McpSession | null = null
  private tools: McpTool[] = []
  private reconnects = 0
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined

  constructor(serverUrl: string, accessToken: string, fetch: McpFetch) {
    this.serverUrl = serverUrl
    this.accessToken = accessToken
    this.fetch = fetch
  }

  private get endpoint(): string {
    return joinServerUrl(this.serverUrl, '/api/mcp')
  }

  setAuthFailureHandler(handler: (failure: AuthFailure) => void): void {
    this.onAuthFailure = handler
  }

  /** Reconnects when something changed or no connection is there. Absent, the device id stays. */
  updateCredentials(serverUrl: string, accessToken: string, deviceId = this.deviceId): void {
    if (!serverUrl || !accessToken) return
    const isSame =
      serverUrl === this.serverUrl && accessToken === this.accessToken && deviceId === this.deviceId
    this.serverUrl = serverUrl
    this.accessToken = accessToken
    this.deviceId = deviceId
    if (!isSame || !this.session) void this.reconnect()
  }

  setDeviceId(deviceId: string): void {
    if (deviceId === this.deviceId) return
    this.deviceId = deviceId
    void this.reconnect()
  }

  /** The features of this app that the server's tools may count on. */
  setFeatures(names: readonly string[]): void {
    const features = [...new Set(names)].sort().join(',')
    if (features === this.features) return
    this.features = features
    void this.reconnect()
  }

  /** As the server listed them when the connection began. */
  getTools(): readonly McpTool[] {
    return this.tools
  }

  async callTool(name: string, args: JsonObject, signal?: AbortSignal): Promise<McpToolResult> {
    const session = this.session
    if (session?.state !== 'connected') throw new Error('MCP client is not connected')
    const call = (under: McpSession) =>
      this.request(under, 'tools/call', { name, arguments: args }, signal)
    try {
      return (await call(session)) as McpToolResult
    } catch (error) {
      if (!(error instanceof ForgottenSessionError)) throw error
      const heir = await this.heirOf(session)
      // Meanwhile the user may have signed out, or in as somebody else.
      if (!heir || heir !== this.session || heir.state !== 'connected') throw error
      return (await call(heir)) as McpToolResult
    }
  }

  /** All calls that meet the loss of a session go on in the same new one. */
  private async heirOf(lost: McpSession): Promise<McpSession | undefined> {
    if (this.session === lost) {
      const heir = newSession()
      lost.heir = this.open(heir).then(() => heir)
    }
    return lost.heir
  }

  disconnect(): void {
    clearTimeout(this.reconnectTimer)
    this.reconnects = 0
    this.session = null
    this.tools = []
  }

  async reconnect(): Promise<void> {
    this.disconnect()
    await this.connect()
  }

  async connect(): Promise<void> {
    if (!this.serverUrl || !this.accessToken || this.session) return
    await this.open(newSession())
  }

  private async open(session: McpSession): Promise<void> {
    clearTimeout(this.reconnectTimer)
    this.session = session
    console.info('[MCP] Initializing session at', this.endpoint)
    try {
      await this.initialize(session)
    } catch (error) {
      if (this.session !== session) return
      console.warn('[MCP] Connection error:', error)
      this.session = null
      this.scheduleReconnect()
      return
    }
    if (this.session === session) await this.loadTools(session)
  }

  private scheduleReconnect(): void {
    if (this.reconnects >= MAX_RECONNECTS) return
    const delay = Math.min(FIRST_RECONNECT_MS * 2 ** this.reconnects, LONGEST_RECONNECT_MS)
    this.reconnects++
    this.reconnectTimer = setTimeout(() => void this.connect(), delay)
  }

  private async initialize(session: McpSession): Promise<void> {
    const params = { protocolVersion: PROTOCOL_VERSION, capabilities: {}, clientInfo: CLIENT_INFO }
    const response = await this.send(session, { id: 1, method: 'initialize', params })
    const isKnown = await this.isAlreadyInitialized(response)
    if (this.session !== session) return
    session.id = response.headers.get('mcp-session-id')
    session.state = 'connected'
    this.reconnects = 0
    const kind = session.id ? `session: ${session.id}` : 'stateless mode'
    console.info(
      `[MCP] Server initialized successfully (${kind})${isKnown ? ' [reusing existing]' : ''}`,
    )
    if (isKnown) return
    const notification = { method: 'notifications/initialized', params: {} }
    await this.send(session, notification).catch(() => undefined)
  }

  /** Some servers refuse to initialize the session that they go on with. */
  private async isAlreadyInitialized(response: NativeFetchResponse): Promise<boolean> {
    try {
      const result = await readReply(response)
      if (isRecord(result) && result.protocolVersion) return false
    } catch (error) {
      if (String(error).includes('already initialized')) return true
      throw error
    }
    throw new Error('MCP initialize did not return expected result')
  }

  private async loadTools(session: McpSession): Promise<void> {
    try {
      const result = await this.request(session, 'tools/list')
      if (this.session !== session || !isRecord(result) || !Array.isArray(result.tools)) return
      this.tools = result.tools
      const names = this.tools.map((tool) => tool.name).join(', ')
      console.info(`[MCP] Loaded ${this.tools.length} tools: ${names}`)
    } catch (error) {
      console.warn('[MCP] Failed to fetch tools:', error)
      // Without tools, the connection is of no use: the next look at it makes another.
      if (this.session === session && this.tools.length === 0) this.session = null
    }
  }

  private async request(
    session: McpSession,
    method: string,
    params?: JsonObject,
    signal?: AbortSignal,
  ): Promise<unknown> {
    const id = Math.floor(Math.random() * 1_000_000)
    return readReply(await this.send(session, { id, method, params }, signal))
  }

  private async send(
    session: McpSession,
    message: { id?: number; method: string; params?: JsonObject },
    signal?: AbortSignal,
  ): Promise<NativeFetchResponse> {
    const headers = {
      Authorization: `Bearer ${this.accessToken}`,
      'Content-Type': 'application/json',
      Accept: 'application/json, text/event-stream',
      ...(this.features && { 'X-Orbel-Mcp-Features': this.features }),
      ...(session.id && { 'Mcp-Session-Id': session.id }),
    }
    const response = await this.fetch(this.endpoint, {
      method: 'POST',
      headers: withClientHeaders(headers, this.deviceId),
      body: JSON.stringify({ jsonrpc: '2.0', ...message }),
      signal,
    })
    if (response.ok) return response
    const body = await response.text().catch(() => '')
    const isRefused = response.status === 401 || response.status === 403
    const failure = isRefused && extractAuthFailure(parseJson(body))
    if (failure && this.session === session) this.onAuthFailure(failure)
    const reason = body || response.statusText
    const text = `MCP ${message.method} failed (${response.status}): ${reason}`
    throw response.status === 404 && session.id ? new ForgottenSessionError(text) : new Error(text)
  }
}

async function readReply(response: NativeFetchResponse): Promise<unknown> {
  return readMcpReply(response.headers.get('content-type') ?? '', await response.text())
}
