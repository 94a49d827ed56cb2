import type {
  HarnessActiveTurn,
  HarnessCatalog,
  HarnessImageRef,
  HarnessMessage,
  HarnessSessionSummary,
  HarnessSessionView,
  HarnessSubmitInput,
  HarnessSubmitResult,
} from '../link/harness-records'

/**
 * The harness owns a session; the phone holds a copy of it. These rules fold into the copy what arrives
 * in any order: whole views, summaries of the catalog, and the answers to what the phone sent.
 */

/** The session right after the harness has accepted a turn, before it says more. */
export function insertAcceptedTurn(
  view: HarnessSessionView,
  result: HarnessSubmitResult,
  { content, rewindFromMessageId, continueAssistantMessageId, images = [] }: HarnessSubmitInput,
): HarnessSessionView {
  const { sessionId, revision, turnId = '', userMessageId, assistantMessageId } = result
  if (view.session.id !== sessionId) return view
  const createdAt = new Date().toISOString()
  const messages = beforeRewind(view.messages, rewindFromMessageId).map((message) => {
    if (message.id !== continueAssistantMessageId) return message
    const { turnOutcome, streamError, ...goingOn } = message
    return goingOn
  })
  const add = (id: string | undefined, message: Pick<HarnessMessage, 'role' | 'content'>) => {
    if (id && !messages.some((known) => known.id === id)) {
      messages.push({ id, createdAt, ...message })
    }
  }
  add(userMessageId, {
    role: 'user',
    content,
    ...(images.length > 0 && { images: images.map(shownImage) }),
  })
  add(assistantMessageId, { role: 'assistant', content: '' })
  return {
    ...view,
    revision,
    messages,
    messagesRevision: revision,
    session: {
      ...view.session,
      revision,
      occupancy: { state: 'running', turnId, holderKind: 'remote' },
    },
    activeTurn: {
      turnId,
      streamId: result.streamId ?? turnId,
      assistantMessageId: assistantMessageId ?? continueAssistantMessageId ?? '',
      userMessageId,
      lastEventSeq: 0,
      status: 'running',
    },
  }
}

const shownImage = ({ id, ref, mimeType, fileName }: HarnessImageRef): HarnessImageRef => ({
  id,
  ref,
  mimeType,
  ...(fileName && { fileName }),
})

function beforeRewind(messages: HarnessMessage[], rewindFromMessageId?: string) {
  const place = messages.findIndex(({ id, role }) => id === rewindFromMessageId && role === 'user')
  return place < 0 ? messages : messages.slice(0, place)
}

/** A summary never touches the messages. */
export function applyCatalogToSessionView(
  view: HarnessSessionView,
  catalog: HarnessCatalog,
): HarnessSessionView {
  const summary = catalog.sessions.find(({ id }) => id === view.session.id)
  if (!summary) return view
  const revision = Math.max(view.revision, summary.revision)
  return {
    ...view,
    revision,
    session: { ...view.session, ...summary, revision },
    activeTurn: activeTurnAfter(view.activeTurn, summary),
  }
}

function activeTurnAfter(
  activeTurn: HarnessActiveTurn | null,
  { occupancy: { state, turnId } }: HarnessSessionSummary,
): HarnessActiveTurn | null {
  if (state === 'idle') return null
  if (activeTurn || !turnId) return activeTurn
  return {
    turnId,
    streamId: turnId,
    assistantMessageId: '',
    lastEventSeq: 0,
    status: 'running',
  }
}

/** A whole view of the harness, put over what the phone has: text that has streamed further stays. */
export function mergeSessionSnapshot(
  current: HarnessSessionView,
  incoming: HarnessSessionView,
): HarnessSessionView {
  const isIdle = incoming.session.occupancy.state === 'idle'
  const activeTurn = isIdle ? null : (incoming.activeTurn ?? current.activeTurn)
  const isOlder = incoming.messagesRevision <= current.messagesRevision
  if (isOlder && current.messages.length > incoming.messages.length) {
    const messages = withSpeakersOf(incoming.messages, current.messages)
    const { messagesRevision } = current
    return { ...incoming, messages, messagesRevision, activeTurn }
  }
  const messages = withLongerTextsOf(current.messages, incoming.messages)
  return { ...incoming, messages, activeTurn }
}

const byId = (messages: HarnessMessage[]) =>
  new Map(messages.map((message) => [message.id, message]))

function withLongerTextsOf(current: HarnessMessage[], incoming: HarnessMessage[]) {
  const known = byId(current)
  return incoming.map((message) => {
    const own = known.get(message.id)
    if (own?.role !== 'assistant' || own.content.length <= message.content.length) return message
    const toolExecutions = own.toolExecutions?.length ? own.toolExecutions : message.toolExecutions
    return { ...message, content: own.content, toolExecutions }
  })
}

function withSpeakersOf(incoming: HarnessMessage[], current: HarnessMessage[]) {
  const told = byId(incoming)
  return current.map((message) => {
    const speakerOrbelId = told.get(message.id)?.speakerOrbelId
    return speakerOrbelId && speakerOrbelId !== message.speakerOrbelId
      ? { ...message, speakerOrbelId }
      : message
  })
}
