import type {
  AskUserQuestion,
  AskUserRequest,
  AskUserResponse,
} from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { createStore, type StoreView } from '@/foundation/state/store'

interface LocalRequest {
  request: AskUserRequest
  resolve: (response: AskUserResponse) => void
}

export interface PendingQuestions {
  /** Each once, as it came first, however often the server tells of it. */
  requests: AskUserRequest[]
}

interface CloudRequest {
  request: AskUserRequest
  turnId: string
}

/**
 * The questions that agents wait for. Local turns wait here themselves; cloud turns wait on the
 * server, to which the answer goes.
 */
export class AskUserStore {
  private readonly local = new Map<string, LocalRequest>()
  private readonly cloud = new Map<string, CloudRequest>()
  private readonly requestListeners = new Listeners<AskUserRequest>()
  private readonly clearedListeners = new Listeners<string>()
  private readonly questions = createStore<PendingQuestions>({ requests: [] })

  /** For screens. */
  readonly pending: StoreView<PendingQuestions> = this.questions

  readonly onRequest = this.requestListeners.add
  /** Hears the ids of cloud requests that need no answer any more. */
  readonly onCleared = this.clearedListeners.add

  requestAnswers(
    sessionId: string,
    questions: AskUserQuestion[],
  ): { request: AskUserRequest; promise: Promise<AskUserResponse> } {
    const createdAt = new Date().toISOString()
    const request = { id: crypto.randomUUID(), sessionId, questions, createdAt }
    const promise = new Promise<AskUserResponse>((resolve) => {
      this.local.set(request.id, { request, resolve })
    })
    this.follow()
    this.announce(request)
    return { request, promise }
  }

  respond(response: AskUserResponse): void {
    const waiting = this.local.get(response.requestId)
    this.local.delete(response.requestId)
    this.follow()
    waiting?.resolve(response)
  }

  cancelSession(sessionId: string): void {
    for (const { request } of [...this.local.values()]) {
      if (request.sessionId !== sessionId) continue
      this.respond({ requestId: request.id, cancelled: true, answers: [] })
    }
    this.clearCloudSession(sessionId)
  }

  adoptCloudRequest(request: AskUserRequest, turnId: string): void {
    if (!turnId.trim() || !request.id || !request.questions?.length) return
    this.cloud.set(request.id, { request, turnId })
    this.follow()
    this.announce(request)
  }

  clearCloudRequest(requestId: string): void {
    if (!this.cloud.delete(requestId)) return
    this.follow()
    this.clearedListeners.notifyEach(requestId, logListenerFailure)
  }

  clearCloudSession(sessionId: string): void {
    for (const { request } of [...this.cloud.values()]) {
      if (request.sessionId === sessionId) this.clearCloudRequest(request.id)
    }
  }

  /** Nothing for a local or unknown request. */
  getCloudTurnId(requestId: string): string | undefined {
    return this.cloud.get(requestId)?.turnId
  }

  /** Local requests come first. */
  getSummary(): { pendingRequests: AskUserRequest[] } {
    const pending = [...this.local.values(), ...this.cloud.values()]
    return { pendingRequests: pending.map(({ request }) => request) }
  }

  private follow(): void {
    const { requests: before } = this.questions.get()
    const now = this.getSummary().pendingRequests
    const isSame = now.length === before.length && now.every(({ id }, n) => id === before[n]?.id)
    if (isSame) return
    const known = new Map(before.map((request) => [request.id, request]))
    this.questions.set({ requests: now.map((request) => known.get(request.id) ?? request) })
  }

  private announce(request: AskUserRequest): void {
    this.requestListeners.notifyEach(request, logListenerFailure)
  }
}

const logListenerFailure = (error: unknown) => console.error('[AskUser] A listener failed:', error)
