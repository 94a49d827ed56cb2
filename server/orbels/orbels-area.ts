import type { ServerCore } from '../core/server-core'

/** Orbels, the butler, memory cards and timers. */
export function registerOrbels(_core: ServerCore): void {}
