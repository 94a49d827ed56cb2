import type { ServerCore } from '../core/server-core'

/** The relay to the user's own computers, and two simulated ones. */
export function registerComputer(_core: ServerCore): void {}
