/** What other parts of the app ask of the chat screen. Each is carried out once, then forgotten. */

export type ChatRequest =
  /** Text for the composer of a chat that was just made. */
  | { kind: 'draft'; sessionId: string; text: string }
  | { kind: 'ask-butler'; question: string }
  /** The home chat of an orbel is to be opened. */
  | { kind: 'open-home'; homeSessionId: string; orbelId?: string }

/** The one of that kind which has waited longest. */
export const nextRequest = <Kind extends ChatRequest['kind']>(
  requests: readonly ChatRequest[],
  kind: Kind,
) => requests.find((request): request is ChatRequest & { kind: Kind } => request.kind === kind)
