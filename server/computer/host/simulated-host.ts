import { randomUUID } from 'node:crypto'
import type {
  CatalogPatch,
  HarnessCatalog,
  HarnessHost,
  HarnessMessage,
  HarnessPromptAnswer,
  HarnessSessionSummary,
  HarnessSubmitInput,
  ToldSessionView,
} from '@/computer/link/harness-records'
import { Listeners } from '@/foundation/state/listeners'
import { asBoolean, asText, type JsonObject, oneOf } from '@/foundation/values/json-values'
import type { StateRecord } from '../../core/state/state-folder'
import type { HostAgent } from './host-agent'
import type { HostFile, HostRecord, HostSession } from './host-record'
import { HostRefusal } from './host-refusal'

/** So many messages of a long session reach a phone. */
const SHOWN_MESSAGES = 200

/** The person at the computer itself. */
const DESK = 'desk'

export interface HostNews {
  type: 'catalog.patch' | 'session.snapshot' | 'turn.event' | 'prompt.permission' | 'presence'
  payload?: unknown
  /** Absent for what concerns the whole computer. */
  sessionId?: string
}

/** One of the user's computers, with the tasks of the agent that runs on it. */
export class SimulatedHost {
  readonly news = new Listeners<HostNews>()
  readonly turns: HostAgent
  isOnline = true
  private toldSlots = 0

  constructor(
    private readonly state: StateRecord<HostRecord>,
    startAgent: (host: SimulatedHost) => HostAgent,
  ) {
    this.turns = startAgent(this)
    for (const session of this.record.sessions) closeCutReplies(session)
  }

  get record(): HostRecord {
    return this.state.value
  }

  get presence(): HarnessHost {
    const { deviceId, deviceName, hasPassword } = this.record
    const { usedSlots } = this.turns
    const access = { passwordRequired: hasPassword }
    return { deviceId, deviceName, online: this.isOnline, usedSlots, access }
  }

  get catalog(): HarnessCatalog {
    const { deviceId, sessions, system, hasPassword, allowed, groupIcons, ...told } = this.record
    return {
      ...told,
      hostDeviceId: deviceId,
      usedSlots: this.turns.usedSlots,
      sessions: sessions.map((session) => this.summaryOf(session)),
    }
  }

  save(): void {
    this.state.save()
  }

  tell(type: HostNews['type'], payload?: unknown, sessionId?: string): void {
    this.news.notify({ type, payload, sessionId })
  }

  /** Answers a phone that is bound to this computer. */
  answer(phoneId: string, type: string, payload: JsonObject): unknown {
    // An older program, which makes new tasks in its own way.
    const isOld = this.record.system === 'windows'
    if (type === 'session.create' && !isOld) return this.create(payload)
    if (type === 'session.open' && isOld && payload.create) return this.create(payload)
    if (type === 'group.icon.read') return this.groupIcon(String(payload.groupId))
    if (type === 'turn.submit') {
      return this.turns.submit(phoneId, payload as unknown as HarnessSubmitInput)
    }
    const answer = SESSION_ANSWERS[type]
    if (answer) return answer(this, this.session(payload.sessionId), payload)
    throw new HostRefusal('unsupported_frame', {}, `unsupported frame: ${type}`)
  }

  session(id: unknown): HostSession {
    const session = this.record.sessions.find((known) => known.id === id)
    if (session) return session
    throw new HostRefusal('not_found', {}, '电脑上已经没有这个任务了')
  }

  viewOf(session: HostSession): ToldSessionView {
    const { messages, files, revision } = session
    const messagesTruncated = messages.length > SHOWN_MESSAGES
    return {
      session: this.summaryOf(session),
      revision,
      messages: messages.slice(-SHOWN_MESSAGES),
      activeTurn: this.turns.of(session)?.state ?? null,
      artifacts: files.map(({ content, encoding, ...artifact }) => artifact),
      ...(messagesTruncated && { messagesTruncated }),
    }
  }

  sendView(session: HostSession): void {
    this.tell('session.snapshot', this.viewOf(session), session.id)
  }

  /** In a group, the orbel that answers. */
  speakerOf({ id }: HostSession): string | undefined {
    return this.record.groupChats?.find(({ hubSessionId }) => hubSessionId === id)?.hostOrbelId
  }

  addMessage(
    session: HostSession,
    by: string,
    fields: Pick<HarnessMessage, 'role' | 'content'> & Partial<HarnessMessage>,
  ): HarnessMessage {
    const message = { id: randomUUID(), createdAt: new Date().toISOString(), ...fields }
    session.messages.push(message)
    session.lastMessageAt = message.createdAt
    session.title ||= message.content.split('\n')[0]?.slice(0, 40) ?? ''
    this.changed(session, by)
    return message
  }

  /** Takes back a message of the user with all that followed it. */
  rewind(session: HostSession, by: string, messageId: string): void {
    const place = session.messages.findIndex(({ id, role }) => id === messageId && role === 'user')
    if (place < 0) throw new HostRefusal('not_found')
    const removed = new Set(session.messages.splice(place).map(({ id }) => id))
    session.files = session.files.filter((file) => !removed.has(file.messageId ?? ''))
    this.changed(session, by)
  }

  writeFile(
    session: HostSession,
    path: string,
    content: string,
    encoding: HostFile['encoding'],
    messageId?: string,
  ): void {
    const bytes = Buffer.from(content, encoding).length
    const updatedAt = new Date().toISOString()
    const others = session.files.filter((file) => file.path !== path)
    session.files = [...others, { path, content, encoding, bytes, updatedAt, messageId }]
    this.changed(session)
    this.sendView(session)
  }

  writeAtDesk(session: HostSession, content: string): void {
    this.addMessage(session, DESK, { role: 'user', content })
    this.sendView(session)
  }

  deleteSession({ id }: HostSession): void {
    const { record } = this
    record.sessions = record.sessions.filter((session) => session.id !== id)
    this.patch({ removeSessionIds: [id] })
  }

  goOffline(ms?: number): void {
    this.setOnline(false)
    if (ms !== undefined) setTimeout(() => this.setOnline(true), ms).unref()
  }

  setOnline(isOnline: boolean): void {
    if (this.isOnline === isOnline) return
    this.isOnline = isOnline
    this.tell('presence')
  }

  /** Who changes the messages knows it; the other phones must look again before they write. */
  changed(session: HostSession, by?: string): void {
    session.revision += 1
    session.updatedAt = new Date().toISOString()
    if (by) session.changes = [...session.changes.slice(-20), { by, revision: session.revision }]
    this.patchSession(session)
  }

  patchSession(session: HostSession): void {
    this.patch({ upsertSessions: [this.summaryOf(session)] })
  }

  patch(patch: CatalogPatch): void {
    const { record } = this
    const { usedSlots } = this.turns
    record.catalogEpoch += 1
    this.save()
    this.tell('catalog.patch', { catalogEpoch: record.catalogEpoch, usedSlots, ...patch })
    if (usedSlots === this.toldSlots) return
    this.toldSlots = usedSlots
    this.tell('presence')
  }

  private summaryOf(session: HostSession): HarnessSessionSummary {
    const { messages, files, changes, unanswered, taken, ...summary } = session
    const turn = this.turns.of(session)
    return {
      ...summary,
      messageCount: messages.length,
      occupancy: turn ? { state: 'running', turnId: turn.id } : { state: 'idle' },
    }
  }

  private create({ modelId }: JsonObject): ToldSessionView {
    const session: HostSession = {
      id: randomUUID(),
      title: '',
      revision: 1,
      updatedAt: new Date().toISOString(),
      modelId: asText(modelId) ?? this.record.defaultMainModelId,
      messages: [],
      files: [],
      changes: [],
      unanswered: [],
      taken: {},
    }
    this.record.sessions.push(session)
    this.changed(session)
    return this.viewOf(session)
  }

  private groupIcon(groupId: string) {
    const icon = this.record.groupIcons[groupId]
    if (!icon) throw new HostRefusal('not_found')
    return { groupId, ...icon }
  }
}

type SessionAnswer = (host: SimulatedHost, session: HostSession, payload: JsonObject) => unknown

const RESPONSE_MODES = ['default', 'detailed', 'high-responsiveness'] as const

/** The requests that name a session. */
const SESSION_ANSWERS: Record<string, SessionAnswer> = {
  'session.open': (host, session) => host.viewOf(session),
  'session.setChatPrefs'(host, session, prefs) {
    session.showProcess = asBoolean(prefs.showProcess) ?? session.showProcess
    session.responseMode = oneOf(prefs.responseMode, RESPONSE_MODES) ?? session.responseMode
    host.changed(session)
    return host.viewOf(session)
  },
  'turn.cancel'(host, session, { turnId }) {
    const turn = host.turns.of(session)
    // The reply that is meant may be long over. A phone that knows no turn names the session.
    if (turnId === turn?.id || turnId === session.id) turn?.stop()
    return {}
  },
  'prompt.respond'(host, session, answer) {
    host.turns.respond(session, answer as unknown as HarnessPromptAnswer)
    return {}
  },
  'workspace.read'(_, session, { path }) {
    const file = session.files.find((known) => known.path === path)
    if (!file) throw new HostRefusal('not_found', {}, '电脑上已经没有这个文件了')
    const { messageId, ...told } = file
    return told
  },
}

/** The server stopped while they were being written. */
function closeCutReplies({ messages }: HostSession): void {
  for (const message of messages) {
    if (message.role !== 'assistant' || message.turnOutcome) continue
    message.turnOutcome = 'stopped'
    message.toolExecutions = message.toolExecutions?.map((tool) =>
      tool.status === 'running' ? { ...tool, status: 'error' } : tool,
    )
  }
}
