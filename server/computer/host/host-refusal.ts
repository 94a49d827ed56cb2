/** Thrown by a host or the relay: the phone receives `{ code, message, … }`. */
export class HostRefusal extends Error {
  constructor(
    readonly code: string,
    readonly details: Record<string, unknown> = {},
    /** Phones read some codes in the message too. */
    message = code,
  ) {
    super(message)
  }
}
