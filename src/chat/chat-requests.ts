/** What other parts of the app ask of the chat screen. Each is carried out once, then forgotten. */

/** Text for the composer of a chat that was just made. */
export interface ComposerSeed {
  sessionId: string
  text: string
}

/** A question for the butler; the same question asked again has another id. */
export interface ButlerAskRequest {
  id: number
  question: string
}

/** The home chat of an orbel is to be opened. */
export interface CloudHomeOpenRequest {
  id: number
  homeSessionId: string
  orbelId?: string
}
